import { codexHomeOf, daemonGate, type Environment, type GateRefusal } from '../agents'
import type { NetworkDaemon } from './network-daemon'

/**
 * Checks whether the team network allows an agent with this environment to start. Returns the reason for a refusal, or
 * null.
 */
export type TeamGate = (
  env: Environment,
  agent?: { agent?: 'gemini'; cwd?: string },
) => Promise<GateRefusal | null>

export const teamGateOf =
  ({ link, start }: NetworkDaemon): TeamGate =>
  (env, agent) =>
    daemonGate(link, { ...agent, codexHome: codexHomeOf(env), env, start })
