import { codexHomeOf, daemonGate, type Environment, type GateRefusal } from '../agents'
import type { NetworkDaemon } from './network-daemon'

/** Why an agent with this environment must not start because of the team network, or null. */
export type TeamGate = (
  env: Environment,
  agent?: { agent?: 'gemini'; cwd?: string },
) => Promise<GateRefusal | null>

export const teamGateOf =
  ({ link, start }: NetworkDaemon): TeamGate =>
  (env, agent) =>
    daemonGate(link, { ...agent, codexHome: codexHomeOf(env), env, start })
