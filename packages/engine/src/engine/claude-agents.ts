import { type AgentChildOptions, type AgentHandle, loadKit, resolveClaudePath, startChild } from '../agents'
import { toolSummary } from '../approvals'
import type { Clock, Timer } from '../core'
import { runProcess } from '../process'
import { makeServers, type ToolServers } from './tool-servers'

/** By then the window stands, and hardly anybody has written a first message. */
const LOAD_KIT_MS = 2000
const VERSION_MS = 10_000

/** Starts the conversations' agents on Claude, with the program of this PC. */
export class ClaudeAgents {
  /** While it is unknown, agents are started in a way that old programs understand too. */
  private version: string | null = null
  private loading: Timer | undefined

  constructor(
    private readonly clock: Clock,
    private claudePath?: string,
  ) {}

  readonly startChild = ({ mcpServers = {}, ...options }: AgentChildOptions): AgentHandle =>
    startChild(options, {
      toolSummary,
      claudePath: this.path(),
      claudeVersion: this.version,
      query: async ({ prompt, options }) => {
        const [kit, servers] = await Promise.all([loadKit(), makeServers(mcpServers as ToolServers)])
        return kit.query({ prompt, options: { ...options, mcpServers: servers } })
      },
    })

  /** Prepares for the first agent. What fails here fails again when one starts, and is told then. */
  start(): void {
    this.readVersion().catch(() => {})
    this.loading = this.clock.setTimeout(() => {
      loadKit().catch(() => {})
    }, LOAD_KIT_MS)
    this.loading.unref?.()
  }

  stop(): void {
    if (this.loading) this.clock.clearTimeout(this.loading)
  }

  private async readVersion(): Promise<void> {
    const { stdout } = await runProcess(this.path(), ['--version'], { timeout: VERSION_MS })
    this.version = stdout.trim() || null
  }

  /** Kept once it is found; until then every use searches again, since the person may install it meanwhile. */
  private path(): string {
    this.claudePath ??= resolveClaudePath()
    return this.claudePath
  }
}
