import { codexHomeOf, daemonGate, type Environment, type GateRefusal } from '../agents'

/**
 * The gate of the team network for an agent with this environment. The network's daemon is not installed, so everyone
 * passes.
 */
export const teamGate = (
  env: Environment,
  agent: { agent?: 'gemini'; cwd?: string } = {},
): Promise<GateRefusal | null> => daemonGate(undefined, { ...agent, codexHome: codexHomeOf(env), env })
