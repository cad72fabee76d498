import {
  type AgentChildOptions,
  type AgentHandle,
  codeModeBlock,
  loadKit,
  type ProgramNotes,
  resolveClaudePath,
  startChild,
} from '../../agents'
import type { Clock, Timer } from '../../core'
import type { CommandServer, ToolServer } from '../../tool-servers'

/** By then the window stands, and hardly anybody has written a first message. */
const LOAD_KIT_MS = 2000

/** Starts the conversations' agents on Claude, with the program of this PC. */
export class ClaudeAgents {
  private loading: Timer | undefined
  private alone: Promise<void> | undefined
  private readonly broken = new Set<string>()

  constructor(
    private readonly clock: Clock,
    private readonly notes: ProgramNotes,
    private readonly claudePath?: string,
    /** While it is unknown, agents are started in a way that old programs understand too. */
    private readonly version: () => string | null = () => null,
  ) {}

  readonly startChild = ({ mcpServers = {}, ...options }: AgentChildOptions): AgentHandle =>
    startChild(options, {
      claudePath: this.path(),
      claudeVersion: this.version(),
      notes: this.notes,
      query: async ({ prompt, options }) => {
        const [kit, servers] = await Promise.all([
          loadKit(),
          makeServers(mcpServers as ServerMakers),
          this.endLeft(),
        ])
        return kit.query({ prompt, options: { ...options, mcpServers: servers } })
      },
    })

  /** Prepares for the first agent. What fails here fails again when one starts, and is told then. */
  start(): void {
    void this.endLeft()
    this.loading = this.clock.setTimeout(() => {
      loadKit().catch(() => {})
    }, LOAD_KIT_MS)
    this.loading.unref?.()
  }

  /** Settles when nothing of an earlier engine is at work any more. The person may write before the start. */
  private endLeft(): Promise<void> {
    this.alone ??= this.notes.endLeft().catch(() => {})
    return this.alone
  }

  stop(): void {
    if (this.loading) this.clock.clearTimeout(this.loading)
  }

  /** Why the program cannot run in code mode, or null. */
  readonly codeModeBlocked = (): string | null => codeModeBlock(this.version())

  /** Searched at every use, since the person may install, move or remove the program meanwhile. */
  readonly path = (): string => this.claudePath ?? resolveClaudePath(undefined, this.broken)

  /** The program cannot run agents, so another one is used as long as there is one. False when there is none. */
  readonly passOver = (program: string): boolean => {
    this.broken.add(program)
    try {
      return this.path() !== program
    } catch {
      this.broken.clear() // One of them may be mended by the next look.
      return false
    }
  }
}

/** Tool servers by name, each made when an agent starts. */
type ServerMakers = Record<string, () => Promise<ToolServer | undefined> | CommandServer | undefined>

const makeServers = async (makers: ServerMakers) => {
  const made = await Promise.all(
    Object.entries(makers).map(async ([name, make]) => ({ name, server: await make() })),
  )
  return Object.fromEntries(made.flatMap(({ name, server }) => (server ? [[name, server] as const] : [])))
}
