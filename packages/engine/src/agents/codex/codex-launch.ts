import { findInPath, isFile, launchOf, type ScriptRunner } from '../find-program'
import type { Launch, LaunchOutcome } from '../launch'
import { pathRules, programFile } from '../search-path'
import { toolCommand } from '../tool-paths'

/** Path of the package's script in "node_modules". */
const CODEX_SCRIPT = ['@openai', 'codex', 'bin', 'codex.js']

/** The native program for each system: its target name and its npm package. */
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
  /** The path of the program in the usual folders of installed tools, or null. */
  toolCommand(name: string): string | null
}

/**
 * Finds the native program of an npm installation, starting from its command script `shim`. Sets the same environment
 * as the package's own script.
 */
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

/** How to start Codex, or why that is impossible. */
export const resolveCodexWhy = (search: CodexSearch): LaunchOutcome => {
  const found = search.findOnPath('codex') ?? search.toolCommand('codex')
  if (!found) return 'not-installed'
  return launchOf(search, found, CODEX_SCRIPT, (shim) => vendoredCodex(search, shim))
}

/**
 * Programs that exited at once and are skipped. For example, version managers leave a command behind that only works
 * with another Node.js.
 */
const broken = new Set<string>()

/** Skips this program from now on, as long as another one is found. */
export const skipCodex = (command: string): void => {
  broken.add(command)
}

/** How to start this PC's Codex program. */
export const codexLaunch = (): LaunchOutcome => {
  const isUsable = (path: string) => isFile(path) && !broken.has(path)
  const launch = resolveCodexWhy({
    platform: process.platform,
    arch: process.arch,
    exists: isFile,
    nodePath: () => process.execPath,
    findOnPath: (name) => findInPath(name, process.env, process.platform, isUsable),
    toolCommand(name) {
      const command = toolCommand(name)
      // `toolCommand` returns the plain file name if it finds no program.
      return command === programFile(name, process.platform) || broken.has(command) ? null : command
    },
  })
  if (launch !== 'not-installed' || broken.size === 0) return launch
  broken.clear() // All found programs are marked as broken. One may have been repaired, so try them again.
  return codexLaunch()
}
