/*
 * Turns the engine's settings into a function that starts one Codex agent. The launch is looked up
 * anew for each agent. A string in its place is the reason why none can start, and is thrown as a
 * refusal in words for the person.
 */
import {
  type AgentChildOptions,
  type AgentHandle,
  codexSpawnEnv,
  PROVIDER_COPY,
  ProviderRefusal,
  startCodexChild,
} from '../../agents'
import type { TeamGate } from '../../network'
import type { EngineWorld } from '../engine-world'

const REFUSALS = { 'no-node': PROVIDER_COPY.noNode, 'not-installed': PROVIDER_COPY.noCodex }

interface CodexAgentsDeps extends Pick<EngineWorld, 'codexLaunch' | 'agentStepMs' | 'startCodex'> {
  teamGate: TeamGate
}

/** Starts the conversations' Codex agents with the program installed on this PC. */
export const codexAgents =
  ({ codexLaunch, agentStepMs, teamGate, startCodex = startCodexChild }: CodexAgentsDeps) =>
  (options: AgentChildOptions): AgentHandle => {
    const launch = codexLaunch()
    if (typeof launch === 'string') throw new ProviderRefusal(REFUSALS[launch])
    const env = codexSpawnEnv(launch, options.env)
    return startCodex(options, {
      launch,
      env,
      // Checks with the same environment that the agent gets.
      gate: (cwd) => teamGate(env, { cwd }),
      stepMs: agentStepMs,
    })
  }
