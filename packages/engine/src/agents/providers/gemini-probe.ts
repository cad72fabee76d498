import type { ProviderState } from '@pelmoria/contract'
import { bounded } from '../../core'
import { GEMINI_GATE_COPY } from '../gates'
import { autoAllowRefusal } from '../gemini/auto-allow'
import { acpSpawnEnv } from '../gemini/program'
import { variable } from '../gemini/settings-files'
import { otherAuthType } from '../gemini/sign-in'
import type { GateRefusal, LaunchOutcome } from '../launch'
import type { Environment } from '../search-path'
import { type AskGeminiDeps, askGemini } from './ask-gemini'
import type { VaultKey } from './gemini-key'
import type { GeminiLaunch } from './gemini-launch'
import { GEMINI_COPY, PROVIDER_COPY } from './texts'

export interface GeminiProbeDeps extends AskGeminiDeps {
  launch(): LaunchOutcome<GeminiLaunch>
  /** The vault's key for conversations; null while the vault is closed. */
  apiKey(): VaultKey | null
  /** Checks whether the team network's daemon lets an agent with this environment run. */
  daemon(env: Environment): Promise<GateRefusal | null>
}

/** Returns a function that checks whether Gemini can be used on this PC. */
export const geminiProbe = (deps: GeminiProbeDeps) => {
  // The program stores every folder in which it was started. So all checks share one folder, and run one after another.
  let folderFree: Promise<unknown> = Promise.resolve()

  return async (stopped: AbortSignal): Promise<ProviderState> => {
    const launch = deps.launch()
    const key = deps.apiKey()
    const about = { id: 'gemini', version: null, ...(key && { apiKey: key.state }) } as const
    if (launch === 'not-installed') return { ...about, state: 'missing', note: GEMINI_COPY.notInstalled }
    if (launch === 'no-node') return { ...about, state: 'missing', note: GEMINI_COPY.noNode }

    const { kind } = launch
    const env = { ...acpSpawnEnv(launch), ...(key?.state === 'on' && { GEMINI_API_KEY: key.key }) }
    const other = kind === 'gemini' && key?.state === 'on' && otherSignIn(env)
    if (other) return { ...about, runtime: kind, state: 'login', note: other }

    const asked = folderFree.then(() => askGemini(launch, env, deps, stopped))
    folderFree = asked.catch(() => {})
    const { version, refusal, signedIn, models } = await asked
    const providerState = (verdict: Pick<ProviderState, 'state' | 'note'>): ProviderState => ({
      ...about,
      runtime: kind,
      version,
      ...(models.length > 0 && { models }),
      ...verdict,
    })
    if (refusal) return providerState(refusal)
    if (signedIn === false) {
      return providerState({
        state: 'login',
        note: kind === 'agy' ? PROVIDER_COPY.agyLogin : howToSignIn(key, env),
      })
    }
    const outdated = (): GateRefusal => ({ state: 'old', note: GEMINI_GATE_COPY.restart })
    const gate =
      (await bounded(deps.daemon(env), { signal: stopped }).catch(outdated)) ??
      (kind === 'gemini' ? autoAllowRefusal(env, deps.dir) : null)
    if (gate) return providerState(gate)
    if (signedIn === undefined) return providerState({ state: 'unknown', note: null })
    return providerState({ state: 'ready', note: readyNote(kind, env) })
  }
}

const howToSignIn = (key: VaultKey | null, env: Environment): string => {
  if (key?.state === 'available') return PROVIDER_COPY.geminiKeyOffer
  return (variable(env, 'GEMINI_API_KEY') && otherSignIn(env)) || PROVIDER_COPY.geminiLogin
}

/** An error text if the program's settings choose another sign-in method than the key. */
const otherSignIn = (env: Environment): string | null => {
  const other = otherAuthType(env, process.platform, null)
  return other && PROVIDER_COPY.geminiOtherAuth(other.file, other.type)
}

const readyNote = (kind: GeminiLaunch['kind'], env: Environment): string =>
  [
    kind === 'agy' && GEMINI_COPY.agy,
    GEMINI_COPY.reads,
    GEMINI_COPY.trust,
    variable(env, 'GEMINI_API_KEY') && GEMINI_COPY.billed,
  ]
    .filter(Boolean)
    .join(' · ')
