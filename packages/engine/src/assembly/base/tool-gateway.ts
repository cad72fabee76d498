import type { ProviderId } from '@pelmoria/contract'
import { type GatewayGrant, geminiTrusts } from '../../agents'
import type { AppServer } from '../../area'
import { type Conversation, SESSION_TEXTS } from '../../sessions'
import type { Gateway, GatewayOptions, ServerEntry } from '../../tool-servers'

interface ToolGatewayDeps {
  startGateway(options: GatewayOptions): Promise<Gateway>
  conversation(key: string): Conversation | undefined
  /** The servers that the conversation's agent may use now. */
  servers(conversation: Conversation): AppServer[]
}

/** Connects the gateway with the conversations. Until it runs, Codex and Gemini agents work without our tools. */
export class ToolGateway {
  private starting: Promise<Gateway> | undefined
  private running: Gateway | undefined
  private stopped = false

  constructor(private readonly deps: ToolGatewayDeps) {}

  /** Starts the gateway on first use. Later calls return the same promise, even if the start failed. */
  readonly gateway = (): Promise<Gateway> => {
    this.starting ??= this.start()
    return this.starting
  }

  /** The servers and the token for a new agent of the conversation. Null if there are no servers. */
  readonly gatewayFor = (key: string): GatewayGrant | null => {
    const servers = this.running?.names(key) ?? []
    return this.running && servers.length > 0 ? { servers, token: this.running.token(key) } : null
  }

  /** Whether an agent of the provider could use our tools in this folder. */
  readonly appToolsNow = (provider: ProviderId, cwd: string): boolean =>
    this.running !== undefined && (provider !== 'gemini' || geminiTrusts(process.env, cwd))

  /** The next agent gets a new token. */
  readonly childEnded = (key: string): void => this.running?.rotate(key)

  async stop(): Promise<void> {
    this.stopped = true
    await this.starting?.catch(() => {}) // the caller of `gateway` has received the error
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
