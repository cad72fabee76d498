import type { ProviderId } from '@pelmoria/contract'
import { type GatewayGrant, geminiTrusts } from '../../agents'
import type { AppServer } from '../../area'
import { type Conversation, SESSION_TEXTS } from '../../sessions'
import type { Gateway, GatewayOptions, ServerEntry } from '../../tool-servers'

interface ToolGatewayDeps {
  startGateway(options: GatewayOptions): Promise<Gateway>
  conversation(key: string): Conversation | undefined
  /** The servers that the conversation's agent may have now. */
  servers(conversation: Conversation): AppServer[]
}

/** Joins the gateway to the conversations. Until it runs, agents that need it work without our tools. */
export class ToolGateway {
  private starting: Promise<Gateway> | undefined
  private running: Gateway | undefined
  private stopped = false

  constructor(private readonly deps: ToolGatewayDeps) {}

  /** Starts the gateway on first use; every later use gets the same start, also a failed one. */
  readonly gateway = (): Promise<Gateway> => {
    this.starting ??= this.start()
    return this.starting
  }

  /** What a new agent of the conversation needs; null when there is nothing to reach. */
  readonly gatewayFor = (key: string): GatewayGrant | null => {
    const servers = this.running?.names(key) ?? []
    return this.running && servers.length > 0 ? { servers, token: this.running.token(key) } : null
  }

  /** Whether an agent of the provider would reach our tools from a folder. */
  readonly appToolsNow = (provider: ProviderId, cwd: string): boolean =>
    this.running !== undefined && (provider !== 'gemini' || geminiTrusts(process.env, cwd))

  readonly childEnded = (key: string): void => this.running?.rotate(key)

  async stop(): Promise<void> {
    this.stopped = true
    await this.starting?.catch(() => {}) // The caller that started it has the error.
    await this.running?.close()
  }

  private async start(): Promise<Gateway> {
    if (this.stopped) throw new Error('the engine has stopped')
    this.running = await this.deps.startGateway({ decide: this.decide, servers: this.servers })
    return this.running
  }

  private readonly decide: GatewayOptions['decide'] = async (key, tool, input, signal) => {
    const decision = await this.deps.conversation(key)?.decideFor(tool, input, signal)
    if (!decision) return { behavior: 'deny', message: SESSION_TEXTS.notFound }
    if (!decision.allow) return { behavior: 'deny', message: decision.message }
    return { behavior: 'allow', ...('input' in decision && { updatedInput: decision.input }) }
  }

  private readonly servers = (key: string): ServerEntry[] => {
    const conversation = this.deps.conversation(key)
    if (!conversation) return []
    return this.deps.servers(conversation).map((entry) => ({
      name: entry.name,
      async server() {
        const server = await entry.server(conversation)
        if (server?.type !== 'sdk') throw new Error(`${entry.name} cannot be served by the gateway`)
        return server
      },
    }))
  }
}
