import {
  type AgentChildOptions,
  type AgentHandle,
  codeModeBlock,
  loadSdk,
  type ProgramNotes,
  resolveClaudePath,
  startChild,
  startQuery,
} from '../../agents'
import { type Clock, startTimer } from '../../core'
import type { CommandServer, ToolServer } from '../../tool-servers'

/** The SDK is loaded this long after the start: the window has appeared, but usually no message has been sent yet. */
const LOAD_SDK_DELAY_MS = 2000

/** Starts the conversations' Claude agents with the program installed on this PC. */
export class ClaudeAgents {
  private cancelLoading = () => {}
  private leftoversEnded: Promise<void> | undefined
  private readonly broken = new Set<string>()

  constructor(
    private readonly clock: Clock,
    private readonly notes: ProgramNotes,
    private readonly claudePath?: string,
    /** While the version is unknown, agents start with options that old versions accept too. */
    private readonly version: () => string | null = () => null,
  ) {}

  readonly startChild = ({ mcpServers = {}, ...options }: AgentChildOptions): AgentHandle =>
    startChild(options, {
      claudePath: this.path(),
      claudeVersion: this.version(),
      notes: this.notes,
      query: async ({ prompt, options }) => {
        const [servers] = await Promise.all([
          makeServers(mcpServers as ServerMakers),
          this.endLeftovers(),
          loadSdk(),
        ])
        return startQuery({ prompt, options: { ...options, mcpServers: servers } })
      },
    })

  /**
   * Prepares for the first agent. Errors are ignored here, since they occur again when an agent starts and are reported
   * then.
   */
  start(): void {
    void this.endLeftovers()
    this.cancelLoading = startTimer(this.clock, LOAD_SDK_DELAY_MS, () => loadSdk().catch(() => {}))
  }

  /**
   * Ends the programs that a killed engine has left. Also called before each agent, since the person may write a
   * message before `start`.
   */
  private endLeftovers(): Promise<void> {
    this.leftoversEnded ??= this.notes.endLeftPrograms().catch(() => {})
    return this.leftoversEnded
  }

  stop(): void {
    this.cancelLoading()
  }

  /** Why the program cannot run in code mode, or null. */
  readonly codeModeBlocked = (): string | null => codeModeBlock(this.version())

  /**
   * Searched again at every call, since the person may install, move or remove the program. Throws if it is not
   * installed.
   */
  readonly path = (): string => this.claudePath ?? resolveClaudePath(undefined, this.broken)

  /** Ignores a program that cannot run agents. Returns whether there is another one. */
  readonly switchFrom = (program: string): boolean => {
    this.broken.add(program)
    try {
      return this.path() !== program
    } catch {
      this.broken.clear() // try them all again next time, since one may have been repaired
      return false
    }
  }
}

/** Tool servers by name. Each is created when an agent starts. */
type ServerMakers = Record<string, () => Promise<ToolServer | undefined> | CommandServer | undefined>

const makeServers = async (makers: ServerMakers) => {
  const made = await Promise.all(
    Object.entries(makers).map(async ([name, make]) => ({ name, server: await make() })),
  )
  return Object.fromEntries(made.flatMap(({ name, server }) => (server ? [[name, server] as const] : [])))
}
