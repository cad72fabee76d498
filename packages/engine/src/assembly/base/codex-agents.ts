import {
  type AgentChildOptions,
  type AgentHandle,
  codexSpawnEnv,
  PROVIDER_COPY,
  ProviderRefusal,
  startCodexChild,
} from '../../agents'
import { toolSummary } from '../../approvals'
import type { EngineWorld } from '../engine-world'
import type { TeamGate } from '../network'

const REFUSALS = { 'no-node': PROVIDER_COPY.noNode, 'not-installed': PROVIDER_COPY.noCodex }

interface CodexAgentsDeps extends Pick<EngineWorld, 'codexLaunch' | 'agentStepMs'> {
  teamGate: TeamGate
}

/** Starts the conversations' agents on Codex, with the program of this PC. */
export const codexAgents =
  ({ codexLaunch, agentStepMs, teamGate }: CodexAgentsDeps) =>
  (options: AgentChildOptions): AgentHandle => {
    const launch = codexLaunch()
    if (typeof launch === 'string') throw new ProviderRefusal(REFUSALS[launch])
    const env = codexSpawnEnv(launch, options.env)
    return startCodexChild(options, {
      launch,
      env,
      gate: (cwd) => teamGate(env, { cwd }),
      toolSummary,
      stepMs: agentStepMs,
    })
  }
