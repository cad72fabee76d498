import { realpathSync } from 'node:fs'
import { type Outcome, parseJson, records } from '@pelmoria/contract'
import { lastLine } from './programs'
import { HARNESS_COPY } from './texts'
import type { FindClaude, UpkeepDeps } from './upkeep-deps'

const TERMINAL_PLUGIN = 'pelmoria@pelmoria'

interface TerminalDeps extends UpkeepDeps {
  /** The folders of this application's plug-in and of the marketplace that offers it. Null if the folder is missing. */
  folders(): { dir: string | null; marketplace: string | null }
}

/** Installs and updates this application's plug-in in the Claude program that the person uses in a terminal. */
export class TerminalPlugin {
  constructor(private readonly deps: TerminalDeps) {}

  /** If the installed plug-in is read from another folder, points it to this application's folder. */
  async refreshTerminal(claude: FindClaude): Promise<'absent' | 'failed' | 'current' | 'repointed'> {
    const { programs, log, folders } = this.deps
    const { dir, marketplace } = folders()
    if (dir === null || marketplace === null) return 'absent'
    const list = await programs.run(claude(), ['plugin', 'list', '--json'])
    const plugins = list.code === 0 ? parseJson(list.stdout) : undefined
    if (plugins === undefined) return 'failed'
    const plugin = records(plugins).find(({ id }) => id === TERMINAL_PLUGIN)
    if (!plugin) return 'absent'
    if (realPath(plugin.readFromFolder) === realPath(dir)) return 'current'
    const { code } = await this.addMarketplace(claude, marketplace)
    log('harness.autoUpdate', { tool: 'terminal-plugin', code })
    return code === 0 ? 'repointed' : 'failed'
  }

  async installTerminal(claude: FindClaude): Promise<Outcome> {
    const { programs, log, folders } = this.deps
    const { marketplace } = folders()
    if (marketplace === null) return { ok: false, message: HARNESS_COPY.noMarketplace }
    const added = await this.addMarketplace(claude, marketplace)
    const last =
      added.code === 0 ? await programs.run(claude(), ['plugin', 'install', TERMINAL_PLUGIN]) : added
    log('harness.installTerminal', { code: last.code })
    if (last.code === 0) return { ok: true, message: HARNESS_COPY.terminalInstalled }
    return { ok: false, message: lastLine(last.stderr) || lastLine(last.stdout) }
  }

  private addMarketplace(claude: FindClaude, marketplace: string) {
    return this.deps.programs.run(claude(), ['plugin', 'marketplace', 'add', marketplace])
  }
}

const realPath = (folder: unknown): string | null => {
  try {
    return realpathSync(String(folder))
  } catch {
    return null // It no longer exists.
  }
}
