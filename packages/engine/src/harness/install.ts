import { LINE_BLOCKED, networkTroubleIn } from '../core'
import type { RunResult } from '../process'

const UV_PIN = '0.12.23'
const GRAPHIFY_PYTHON = '3.13'
const GRAPHIFY = ['--python', GRAPHIFY_PYTHON, '--with', 'anyio']

/** Arguments of uv. */
export const GRAPHIFY_INSTALL_ARGS = ['tool', 'install', '--upgrade', ...GRAPHIFY, 'graphifyy']
/** The arguments of uv that install this version of graphify. */
export const graphifyAt = (version: string): string[] => [
  'tool',
  'install',
  ...GRAPHIFY,
  `graphifyy==${version}`,
]

export interface Command {
  program: string
  args: string[]
  /** The command as the person reads it. */
  shown: string
}

export const plainCommand = (program: string, ...args: string[]): Command => ({
  program,
  args,
  shown: [program, ...args].join(' '),
})

/**
 * Runs between the download and the script. Throws for a web page, but allows a script that begins with a "<#" comment.
 */
const NO_PAGE = `% { if ($_ -match '^\\s*<[^#]') { throw '${LINE_BLOCKED}' }; $_ }`

/** The usual "irm … | iex". `shown` leaves out the check for web pages. */
export const powershellDownload = (address: string, before = ''): Command => {
  const { shown } = powershellCommand(`${before}irm ${address} | iex`)
  return { ...powershellCommand(`${before}irm ${address} | ${NO_PAGE} | iex`), shown }
}

/** Writes an error as one line of UTF-8. By default PowerShell prints a long report in the PC's code page. */
const withShortError = (script: string): string =>
  `[Console]::OutputEncoding = [Text.Encoding]::UTF8; try { ${script} } catch { [Console]::Error.WriteLine($_.Exception.Message); exit 1 }`

export const powershellCommand = (script: string): Command => {
  const options = ['-NoProfile', '-ExecutionPolicy', 'Bypass', '-Command']
  return {
    program: 'powershell',
    args: [...options, withShortError(script)],
    shown: ['powershell', ...options, `"${script}"`].join(' '),
  }
}

/** Ends a download that gets no connection or no more data, so that a lost network does not block it for long. */
export const CURL_LIMITS = '--connect-timeout 20 --speed-limit 1 --speed-time 30'

/**
 * Downloads a maker's installer completely before it runs. With the usual pipe into the shell, an interrupted download
 * would run half a script, and a failed one would count as a success. A web page, which a company's network may send
 * instead, does not run either.
 */
export const scriptCommand = (shell: string, download: string, run = shell): Command => ({
  program: shell,
  args: [
    '-c',
    `script=$(${download} ${CURL_LIMITS}) || exit; case $script in '<'*|?'<'*|??'<'*) echo '${LINE_BLOCKED}' >&2; exit 1;; esac; printf '%s\\n' "$script" | ${run}`,
  ],
  shown: `${download} | ${run}`,
})

export const uvInstallCommand = (platform: NodeJS.Platform, site: string): Command =>
  platform === 'win32'
    ? powershellDownload(`${site}/${UV_PIN}/install.ps1`)
    : scriptCommand('sh', `curl -LsSf ${site}/${UV_PIN}/install.sh`)

/** Git for Windows, for this user alone. */
export const GIT_INSTALL = plainCommand(
  'winget',
  ...['install', '--id', 'Git.Git', '-e', '--silent', '--scope', 'user'],
  ...['--accept-package-agreements', '--accept-source-agreements', '--disable-interactivity'],
)

/** Installs a tool with uv, and overwrites an existing executable. */
export const uvToolInstall = async (
  run: (program: string, args: string[]) => Promise<RunResult>,
  args: string[],
): Promise<RunResult> => {
  const result = await run('uv', args)
  const exists = /Executables? already exists?:/.test(`${result.stderr}\n${result.stdout}`)
  if (result.code === 0 || !exists) return result
  return run('uv', [...args.slice(0, 2), '--force', ...args.slice(2)])
}

/** The line of an installer's output that explains the failure best. */
export const installError = (output: string): string => {
  const lines = output
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
  return (
    lines.find((line) => /^(×|error:)|failed to (build|install|download)/i.test(line)) ?? lines.at(-1) ?? ''
  )
}

/** Why an installer failed: the best line of its output, after an explanation if it is a known network problem. */
export const whyFailed = ({ stdout, stderr }: RunResult): string => {
  const said = installError(stderr) || installError(stdout)
  const trouble = networkTroubleIn(stderr)
  return trouble ? `${trouble} (${said})` : said
}
