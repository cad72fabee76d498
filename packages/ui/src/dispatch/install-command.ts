/** Set when the pages are built; empty if the build has no values for them. */
declare const PELMORIA_AGENT_DOWNLOADS: string | undefined
declare const PELMORIA_AGENT_INSTALLER_SHA256: string | undefined

interface Downloads {
  /** The base URL of the installer script and the agent program. */
  base: string
  /** The hash of the installer script. */
  sha256: string
}

const downloadsOfThisBuild = (): Downloads => ({
  base: typeof PELMORIA_AGENT_DOWNLOADS === 'string' ? PELMORIA_AGENT_DOWNLOADS : '',
  sha256: typeof PELMORIA_AGENT_INSTALLER_SHA256 === 'string' ? PELMORIA_AGENT_INSTALLER_SHA256 : '',
})

/**
 * The PowerShell line that installs an agent. It runs as administrator, so the result is null unless every value in it
 * matches its strict pattern.
 */
export const agentInstallCommand = (
  code: string,
  cacheBuster: number,
  { base, sha256 } = downloadsOfThisBuild(),
): string | null => {
  const plain =
    /^https:\/\/[\w.-]+(:\d+)?(\/[\w.~%-]+)*$/.test(base) &&
    /^[a-z\d][a-z\d-]*$/i.test(code) &&
    /^([\da-f]{64})?$/i.test(sha256)
  if (!plain) return null
  const check = `if ((Get-FileHash $f -Algorithm SHA256).Hash -ne '${sha256}') { throw 'install-agent.ps1: wrong SHA-256' }`
  return [
    "$ErrorActionPreference='Stop'",
    "[Net.ServicePointManager]::SecurityProtocol='Tls12'",
    "$ProgressPreference='SilentlyContinue'",
    '$d=Join-Path $env:TEMP ([guid]::NewGuid())',
    '$null=New-Item -ItemType Directory $d',
    '$f="$d\\install-agent.ps1"',
    `iwr -UseBasicParsing '${base}/install-agent.ps1?v=${cacheBuster}' -OutFile $f`,
    ...(sha256 ? [check] : []),
    `powershell -ExecutionPolicy Bypass -File $f -From '${base}/pelmoria-network.exe?v=${cacheBuster}' -Code ${code} -Name "PC 이름"`,
  ].join('; ')
}
