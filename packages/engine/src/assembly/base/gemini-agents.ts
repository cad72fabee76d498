/*
 * Starts Gemini agents, either with the person's own key or with one lent by the vault. For each
 * agent it chooses a program, fetches the key, builds the environment and passes all of it to
 * `startGemini`. A lent key is logged when used and hidden in the agent's events. The agents from
 * one `geminiAgents` call share `fresh`.
 */
import {
  ACP_COPY,
  type AcpChildDeps,
  type AgentChildOptions,
  type AgentHandle,
  acpSpawnEnv,
  chooseGeminiLaunch,
  FreshSessions,
  GEMINI_COPY,
  geminiKeyFromEnv,
  geminiVaultKey,
  hideLentKey,
  type KeyVault,
  lentKeyEnv,
  ProviderRefusal,
  type ProviderStatus,
  startAcpChild,
  writeAskingPolicy,
} from '../../agents'
import type { Core } from '../../core'
import type { TeamGate } from '../../network'
import type { EngineWorld } from '../engine-world'

interface GeminiAgentsDeps extends Pick<AcpChildDeps, 'attachedIn'> {
  core: Pick<Core, 'clock' | 'log' | 'dataDir'>
  world: Pick<EngineWorld, 'geminiLaunch' | 'agyLaunch' | 'agentStepMs' | 'startGemini'>
  status: Pick<ProviderStatus, 'peek'>
  teamGate: TeamGate
  vault?: KeyVault & { noteGrantUse(name: string, grantId: string): void }
}

const REFUSALS = {
  'agy-gated': ACP_COPY.agyGated,
  'no-node': GEMINI_COPY.noNode,
  'not-installed': GEMINI_COPY.notInstalled,
}

/** Starts the conversations' Gemini agents with the program installed on this PC. */
export const geminiAgents = ({
  core: { clock, log, dataDir },
  world,
  status,
  teamGate,
  vault,
  attachedIn,
}: GeminiAgentsDeps) => {
  const { startGemini = startAcpChild } = world
  const fresh = new FreshSessions()

  /** The Gemini key from the vault. Each call records that the conversation uses it. */
  const lentKey = (sessionKey: string): string | undefined => {
    // A key in the environment goes first, and then the vault is not asked.
    const key = geminiKeyFromEnv() ? null : geminiVaultKey(vault)
    if (key?.state !== 'on') return undefined
    const { name, grantId } = key
    // Noted before the key is handed out, so the use is on record even if the start fails
    // afterwards.
    vault?.noteGrantUse(name, grantId)
    const use = { name, fields: ['GEMINI_API_KEY'], how: 'grant', grant: grantId, tool: 'gemini-chat' }
    log('secret.used', sessionKey, use)
    return key.key
  }

  /**
   * Until the program was checked once, its models are unknown. Then every model is accepted, and the program itself
   * reports a wrong one.
   */
  const modelOffered = async (model: string): Promise<boolean> => {
    // A missing status, provider or model list ends as an empty list, which accepts everything.
    // With models `a` and `b` known, `c` is refused.
    const { models = [] } = status.peek()?.find(({ id }) => id === 'gemini') ?? {}
    return models.length === 0 || models.some(({ id }) => id === model)
  }

  return (options: AgentChildOptions, sessionKey: string): AgentHandle => {
    const { resume, unaskedTurn } = options
    const launch = chooseGeminiLaunch(resume, unaskedTurn(), world.agyLaunch, world.geminiLaunch)
    if (typeof launch === 'string') throw new ProviderRefusal(REFUSALS[launch])
    // Comes after the refusal above, so an agent that cannot start records no use of the key.
    const key = lentKey(sessionKey)
    // The lent key is spread last and wins over the same variable in `options.env`. Without a key
    // nothing is added.
    const env = acpSpawnEnv(launch, { ...options.env, ...(key && lentKeyEnv(key, dataDir)) })
    const agent = startGemini(
      { ...options, modelOffered },
      {
        launch,
        env,
        ...(key && { keyFromVault: true }),
        ...(launch.kind === 'gemini' && { policy: writeAskingPolicy(dataDir) }),
        gate: (cwd) => teamGate(env, { agent: 'gemini', cwd }),
        clock,
        fresh,
        attachedIn,
        stepMs: world.agentStepMs,
      },
    )
    // Done before the agent is returned, so the caller never reads its events without the
    // replacement.
    if (key) hideLentKey(agent.events, key)
    return agent
  }
}
