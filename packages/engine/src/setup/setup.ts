import { existsSync } from 'node:fs'
import {
  type Outcome,
  SETUP_TOOLS,
  type SetupItem,
  type SetupStatus,
  type SetupTool,
  type ToolState,
} from '@pelmoria/contract'
import { gitBashPath, isAtLeast } from '../agents'
import { lastLine, type Programs, type Sites, uvToolInstall, versionIn, whyFailed } from '../harness'
import { type InstallPlan, installOf } from './install-plan'
import { SETUP_COPY } from './texts'

const CHECK_MS = 20_000

/** Git installations on macOS that are independent of the developer tools. */
const MAC_GITS = ['/opt/homebrew/bin/git', '/usr/local/bin/git']

/** The oldest Claude program that can run agents. Older ones exit immediately. */
const CLAUDE_MIN = '2.0.60'

/**
 * Whether the Claude program starts and is new enough to run agents. A launcher left behind by a Node.js version
 * manager may not start.
 */
const runsAgents = ({ installed, version }: ToolState): boolean =>
  installed && isAtLeast(version, CLAUDE_MIN) !== false

type Found = ToolState & { note?: string }
const ABSENT: Found = { installed: false, version: null }

export interface SetupDeps {
  programs: Programs
  sites: Sites
  log(kind: string, detail: object): void
  /** The Claude program's path; fails while there is none. */
  claude(): string
  /** Called when `program` cannot run agents. `claude` then returns another program. False if there is no other. */
  switchClaudeFrom(program: string): boolean
  /** Whether somebody is signed in to the Claude program; null when that is unknown. */
  loggedIn(): Promise<boolean | null>
  platform?: NodeJS.Platform
  exists?(path: string): boolean
}

/** Finds and installs the outside programs that the application needs. */
export class Setup {
  /** Error output of programs that failed to report their version. */
  private readonly failures = new Map<string, string>()
  private readonly platform: NodeJS.Platform

  constructor(private readonly deps: SetupDeps) {
    this.platform = deps.platform ?? process.platform
  }

  async status(): Promise<SetupStatus> {
    const claude = this.item('claude')
    // The login check waits only for the check of the Claude program, not for the slowest one.
    const [items, login] = await Promise.all([
      Promise.all(SETUP_TOOLS.map((tool) => (tool === 'claude' ? claude : this.item(tool)))),
      claude.then(({ installed }) => (installed ? this.loginState() : ('unknown' as const))),
    ])
    return { ready: items.every(({ installed }) => installed) && login !== 'needed', items, login }
  }

  async install(tool: SetupTool): Promise<Outcome> {
    if (!SETUP_TOOLS.includes(tool)) return { ok: false, message: SETUP_COPY.unknown }
    const plan = this.plan(tool)
    if (plan.how === 'manual') return { ok: false, message: plan.note }
    if (tool === 'graphify' && !(await this.found('uv')).installed) {
      return { ok: false, message: SETUP_COPY.needUv }
    }
    const result = await this.runInstall(tool, plan)
    this.deps.log('setup.install', { tool, code: result.code })
    const ran = result.code === 0
    if (plan.how === 'dialog') {
      if (ran) return { ok: true, message: SETUP_COPY.dialogOpened }
      return { ok: false, message: lastLine(result.stderr) || lastLine(result.stdout) || SETUP_COPY.failed }
    }
    if ((await this.found(tool)).installed) return { ok: true, message: SETUP_COPY.installed(tool) }
    if (!ran) return { ok: false, message: whyFailed(result) || SETUP_COPY.failed }
    return { ok: false, message: SETUP_COPY.notFoundAfter(tool, this.failures.get(this.command(tool) ?? '')) }
  }

  /** Whether the tool is installed, and in which version. */
  async found(tool: SetupTool): Promise<Found> {
    if (tool === 'git' && this.platform === 'darwin') return this.macGit()
    const command = this.command(tool)
    if (command === null) return ABSENT
    const state = await this.version(command)
    if (tool === 'claude' && !runsAgents(state) && this.deps.switchClaudeFrom(command))
      return this.found(tool)
    // On Windows, agents need the shell that comes with Git rather than Git itself.
    if (tool === 'git' && this.platform === 'win32') return { ...state, installed: gitBashPath() !== null }
    return state
  }

  /** The version of a program. One that does not answer in time counts as missing. */
  async version(program: string): Promise<ToolState> {
    const { code, stdout, stderr } = await this.check(program, ['--version'])
    this.failures.delete(program)
    if (code === 0) return { installed: true, version: versionIn(stdout) ?? versionIn(stderr) }
    if (code !== null) this.failures.set(program, lastLine(stderr) || lastLine(stdout) || `exit ${code}`)
    return ABSENT
  }

  private async item(tool: SetupTool): Promise<SetupItem> {
    const plan = this.plan(tool)
    const { note, ...state } = await this.found(tool)
    if (note) return { tool, ...state, how: 'manual', command: null, note }
    if (plan.how === 'manual') return { tool, ...state, how: 'manual', command: null, note: plan.note }
    const { how, shown } = plan
    return { tool, ...state, how, command: shown, note: how === 'dialog' ? SETUP_COPY.dialogNote : null }
  }

  private async loginState(): Promise<SetupStatus['login']> {
    const loggedIn = await this.deps.loggedIn().catch(() => null)
    if (loggedIn === null) return 'unknown'
    return loggedIn ? 'done' : 'needed'
  }

  private plan(tool: SetupTool): InstallPlan {
    return installOf(tool, this.platform, this.deps.sites)
  }

  private runInstall(tool: SetupTool, { program, args }: Extract<InstallPlan, { program: string }>) {
    const { programs } = this.deps
    return programs.installOnce(tool, () =>
      tool === 'graphify' ? uvToolInstall(programs.install, args) : programs.install(program, args),
    )
  }

  /** The tool's command, or null when it is known to be missing. */
  private command(tool: SetupTool): string | null {
    if (tool === 'gemini') return 'gemini-api'
    if (tool !== 'claude') return tool
    try {
      return this.deps.claude()
    } catch {
      return null
    }
  }

  private check(program: string, args: string[]) {
    return this.deps.programs.run(program, args, { timeout: CHECK_MS })
  }

  /**
   * The system's `git` command only forwards to the developer tools. When they are missing, it opens their installer,
   * so look for them first.
   */
  private async macGit(): Promise<Found> {
    const own = MAC_GITS.find(this.deps.exists ?? existsSync)
    if (!own && (await this.check('xcode-select', ['-p'])).code !== 0) return ABSENT
    const { code, stdout, stderr } = await this.check(own ?? 'git', ['--version'])
    if (code === 0) return { installed: true, version: versionIn(stdout) }
    const refused = !own && /licen[sc]e|agree/i.test(stdout + stderr)
    return refused ? { ...ABSENT, note: SETUP_COPY.xcodeLicense } : ABSENT
  }
}
