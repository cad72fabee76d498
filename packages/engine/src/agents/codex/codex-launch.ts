import { findInPath, isFile, launchOf, type ScriptRunner } from '../find-program'
import type { Launch, LaunchOutcome } from '../launch'
import { pathRules, programFile } from '../search-path'
import { toolCommand } from '../tool-paths'

/** The package's script below "node_modules". */
const CODEX_SCRIPT = ['@openai', 'codex', 'bin', 'codex.js']

/** The native program for each system: its target and the package that brings it. */
const CODEX_TARGETS: Record<string, [target: string, platformPackage: string]> = {
  'linux-x64': ['x86_64-unknown-linux-musl', 'codex-linux-x64'],
  'linux-arm64': ['aarch64-unknown-linux-musl', 'codex-linux-arm64'],
  'darwin-x64': ['x86_64-apple-darwin', 'codex-darwin-x64'],
  'darwin-arm64': ['aarch64-apple-darwin', 'codex-darwin-arm64'],
  'win32-x64': ['x86_64-pc-windows-msvc', 'codex-win32-x64'],
  'win32-arm64': ['aarch64-pc-windows-msvc', 'codex-win32-arm64'],
}

interface CodexSearch extends ScriptRunner {
  arch: string
  findOnPath(name: string): string | null
  /** The program in one of the folders of installed tools, or null. */
  toolCommand(name: string): string | null
}

/** The native program in the package next to a shim, started as the package's own script does. */
const vendoredCodex = ({ platform, arch, exists }: CodexSearch, shim: string): Launch | null => {
  const [target, platformPackage] = CODEX_TARGETS[`${platform}-${arch}`] ?? []
  if (!target || !platformPackage) return null
  const { dirname, join } = pathRules(platform)
  const modules = join(dirname(shim), 'node_modules')
  const codex = join(modules, '@openai', 'codex')
  const command = [
    join(codex, 'node_modules', '@openai', platformPackage, 'vendor'),
    join(modules, '@openai', platformPackage, 'vendor'),
    join(codex, 'vendor'),
  ]
    .map((vendor) => join(vendor, target, 'bin', programFile('codex', platform)))
    .find(exists)
  if (!command) return null
  return { command, args: [], env: { CODEX_MANAGED_BY_NPM: '1', CODEX_MANAGED_PACKAGE_ROOT: codex } }
}

/** How Codex is started, or why it cannot be. */
export const resolveCodexWhy = (search: CodexSearch): LaunchOutcome => {
  const found = search.findOnPath('codex') ?? search.toolCommand('codex')
  if (!found) return 'not-installed'
  return launchOf(search, found, CODEX_SCRIPT, (shim) => vendoredCodex(search, shim))
}

/** Programs that ended at once, as the door does that a version manager leaves behind for another Node.js. */
const broken = new Set<string>()

/** From now on another program is started than this one, as long as there is one. */
export const passOverCodex = (command: string): void => {
  broken.add(command)
}

/** The Codex program of this PC. */
export const codexLaunch = (): LaunchOutcome => {
  const runs = (path: string) => isFile(path) && !broken.has(path)
  const launch = resolveCodexWhy({
    platform: process.platform,
    arch: process.arch,
    exists: isFile,
    nodePath: () => process.execPath,
    findOnPath: (name) => findInPath(name, process.env, process.platform, runs),
    toolCommand(name) {
      const command = toolCommand(name)
      return command === programFile(name, process.platform) || broken.has(command) ? null : command
    },
  })
  if (launch !== 'not-installed' || broken.size === 0) return launch
  broken.clear() // One of them may have been mended.
  return codexLaunch()
}
