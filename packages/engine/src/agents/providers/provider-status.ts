import type { ProviderId, ProviderState } from '@pelmoria/contract'
import { bounded, type Clock, isRecent } from '../../core'
import { PROVIDER_COPY } from './texts'

const PROBE_TIMEOUT_MS = 10_000
/** How long results are cached. */
const CACHE_MS = 60_000
/** Maximum age of a result when the person chooses an AI. */
const CHOICE_MS = 5000

/** AIs whose state has to be read from their programs. */
const OTHERS = ['codex', 'gemini'] as const
export type ProbedId = (typeof OTHERS)[number]

const CLAUDE: ProviderState = { id: 'claude', state: 'ready', version: null, note: null }

interface StatusDeps {
  /** Checks one AI. When the signal aborts, it ends early and cleans up. */
  probe(id: ProbedId, stopped: AbortSignal): Promise<ProviderState>
  clock: Clock
}

export type ProviderStatus = ReturnType<typeof providerStatus>

/** Which AIs can be used on this PC. Simultaneous callers share one check. */
export const providerStatus = ({ probe, clock }: StatusDeps) => {
  let known: { states: ProviderState[]; at: number } | null = null
  let running: Promise<ProviderState[]> | null = null
  const ending = new AbortController()
  const probes = new Set<Promise<unknown>>()

  const cachedStates = (ms: number) => (known && isRecent(known.at, ms, clock) ? known.states : null)

  /** Checks one AI. If its program hangs or fails, the state is "unknown". */
  const probeOne = (id: ProbedId): Promise<ProviderState> => {
    // An async function, so that an error that `probe` throws at once also counts as a failed check.
    const start = async () => probe(id, ending.signal)
    const probing = start().finally(() => probes.delete(probing))
    probes.add(probing)
    const unknown = (): ProviderState => ({ id, state: 'unknown', version: null, note: null })
    return bounded(probing, { ms: PROBE_TIMEOUT_MS, clock }).catch(unknown)
  }

  const probeAll = (): Promise<ProviderState[]> => {
    const current = Promise.all(OTHERS.map(probeOne)).then((others) => {
      const states = [CLAUDE, ...others]
      // After `forget` this result still goes to its callers, but is not cached.
      if (running === current) {
        running = null
        known = { states, at: clock.now() }
      }
      return states
    })
    running = current
    return current
  }

  const all = async (refresh = false): Promise<ProviderState[]> =>
    (!refresh && cachedStates(CACHE_MS)) || running || probeAll()

  return {
    all,
    /** Returns the latest result without a new check. */
    peek: (): ProviderState[] | null => known?.states ?? null,
    /** Clears the cache, so that the next call checks again. */
    forget(): void {
      known = null
      running = null
    },
    /** The reason why the AI cannot be chosen now, or null. An AI with an unknown state may be tried. */
    async blocked(id: ProviderId): Promise<string | null> {
      if (id === 'claude') return null
      const found = (cachedStates(CHOICE_MS) ?? (await all(true))).find((one) => one.id === id)
      if (!found || found.state === 'ready' || found.state === 'unknown') return null
      return found.note ?? PROVIDER_COPY.notYet
    },
    /** Ends running checks. Resolves when their programs have ended. */
    async stop(): Promise<void> {
      ending.abort()
      await Promise.allSettled(probes)
    },
  }
}
