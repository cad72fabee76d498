import type { ProviderId } from '@pelmoria/contract'
import { type GatewayGrant, geminiTrusts } from '../../agents'
import type { Log } from '../../core'
import { SESSION_TEXTS, type Session } from '../../sessions'
import { type Gateway, type ServerEntry, startGateway } from '../../tool-servers'

interface ToolGatewayDeps {
  log: Log
  session(key: string): Session | undefined
  /** The servers that the conversation's agent may have now. */
  servers(session: Session): ServerEntry[]
}

/** Joins the gateway to the conversations. Until it runs, agents that need it work without our tools. */
export const createToolGateway = ({ log, session, servers }: ToolGatewayDeps) => {
  let gateway: Gateway | undefined
  let starting: Promise<void> = Promise.resolve()

  const decide: Parameters<typeof startGateway>[0]['decide'] = async (key, tool, input) => {
    const decision = await session(key)?.check.decideFor(tool, input)
    if (!decision) return { behavior: 'deny', message: SESSION_TEXTS.notFound }
    if (!decision.allow) return { behavior: 'deny', message: decision.message }
    return { behavior: 'allow', ...('input' in decision && { updatedInput: decision.input }) }
  }

  return {
    start(): Promise<void> {
      starting = startGateway({
        decide,
        servers: (key) => {
          const found = session(key)
          return found ? servers(found) : []
        },
      }).then(
        (started) => {
          gateway = started
        },
        (error: unknown) => log('gateway.failed', null, { error: String(error) }),
      )
      return starting
    },

    async stop(): Promise<void> {
      await starting
      await gateway?.close()
    },

    /** What a new agent of the conversation needs; null when there is nothing to reach. */
    gatewayFor(key: string): GatewayGrant | null {
      const servers = gateway?.names(key) ?? []
      return gateway && servers.length > 0 ? { servers, token: gateway.token(key) } : null
    },

    /** Whether an agent of that AI would reach our tools from a folder. */
    appToolsNow: (provider: ProviderId, cwd: string): boolean =>
      gateway !== undefined && (provider !== 'gemini' || geminiTrusts(process.env, cwd)),

    childEnded: (key: string): void => gateway?.rotate(key),
  }
}
