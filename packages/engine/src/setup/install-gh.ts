import { type Command, CURL_LIMITS, powershellCommand } from '../harness'

const GH_PIN = '2.104.0'

/**
 * Installs the GitHub program for this user from the release archive, after checking it against the release's list of
 * checksums.
 */
export const ghInstallCommand = (platform: NodeJS.Platform, site: string): Command => {
  const release = `${site}/v${GH_PIN}`
  if (platform === 'win32') return powershellCommand(windowsSteps(release).join('; '))
  const script = shellSteps(release).join('; ')
  return { program: '/bin/bash', args: ['-c', script], shown: script }
}

const shellSteps = (release: string): string[] => [
  'set -e',
  'case $(uname -s) in Darwin) s=macOS e=zip;; *) s=linux e=tar.gz;; esac',
  'case $(uname -m) in arm64|aarch64) p=arm64;; *) p=amd64;; esac',
  `a=gh_${GH_PIN}_\${s}_$p`,
  'd=$(mktemp -d)',
  `trap 'rm -rf "$d"' EXIT`,
  'cd "$d"',
  `curl -fsSL ${CURL_LIMITS} -O ${release}/$a.$e`,
  `curl -fsSL ${CURL_LIMITS} -o sums ${release}/gh_${GH_PIN}_checksums.txt`,
  'grep " $a.$e$" sums > sum || { echo "error: no checksum for $a.$e" >&2; exit 1; }',
  'if command -v sha256sum > /dev/null; then sha256sum -c sum; else shasum -a 256 -c sum; fi',
  'if [ $e = zip ]; then unzip -q $a.$e; else tar -xzf $a.$e; fi',
  'mkdir -p "$HOME/.local/bin"',
  'cp $a/bin/gh "$HOME/.local/bin/gh"',
  'chmod +x "$HOME/.local/bin/gh"',
]

/** Contains no double quotes, since they would need escaping on the command line. */
const windowsSteps = (release: string): string[] => [
  "$ErrorActionPreference = 'Stop'",
  "$ProgressPreference = 'SilentlyContinue'",
  "$p = if ($env:PROCESSOR_ARCHITECTURE -eq 'ARM64') { 'arm64' } else { 'amd64' }",
  `$a = 'gh_${GH_PIN}_windows_' + $p + '.zip'`,
  "$d = Join-Path $env:TEMP ('gh-' + [guid]::NewGuid())",
  'New-Item -ItemType Directory $d | Out-Null',
  `try { ${[
    '$zip = Join-Path $d $a',
    "$sums = Join-Path $d 'sums.txt'",
    `Invoke-WebRequest -UseBasicParsing ('${release}/' + $a) -OutFile $zip`,
    `Invoke-WebRequest -UseBasicParsing '${release}/gh_${GH_PIN}_checksums.txt' -OutFile $sums`,
    "$sum = Get-Content $sums | Where-Object { $_.EndsWith(' ' + $a) } | ForEach-Object { $_.Split(' ')[0] }",
    "if ((Get-FileHash $zip -Algorithm SHA256).Hash -ne $sum) { throw 'error: the checksum does not match' }",
    'Expand-Archive $zip $d',
    "$bin = Join-Path $HOME '.local\\bin'",
    'New-Item -ItemType Directory -Force $bin | Out-Null',
    "Copy-Item (Join-Path $d 'bin\\gh.exe') $bin -Force",
  ].join('; ')} } finally { Remove-Item -Recurse -Force $d }`,
]
