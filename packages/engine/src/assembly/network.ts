import { codexHomeOf, daemonGate, type Environment, type GateRefusal } from '../agents'
import { NetworkDaemon, networkMethods } from '../network'
import type { EngineCore } from './engine-core'

/** Why an agent with this environment must not start because of the team network, or null. */
export type TeamGate = (
  env: Environment,
  agent?: { agent?: 'gemini'; cwd?: string },
) => Promise<GateRefusal | null>

export type Network = ReturnType<typeof createNetwork>

/** The team network, which agents may reach only through the application. */
export const createNetwork = ({ world }: EngineCore) => {
  const daemon = new NetworkDaemon(world.network)
  const { link, start } = daemon
  const teamGate: TeamGate = (env, agent) =>
    daemonGate(link, { ...agent, codexHome: codexHomeOf(env), env, start })
  return { teamGate, methods: [networkMethods(daemon)], stop: () => daemon.stop() }
}
