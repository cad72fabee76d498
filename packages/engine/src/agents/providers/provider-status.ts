import type { ProviderId, ProviderState } from '@pelmoria/contract'
import { type Clock, isRecent } from '../../core'
import { PROVIDER_COPY } from './texts'

const PROBE_TIMEOUT_MS = 10_000
/** How long the answers are shown again. */
const CACHE_MS = 60_000
/** Who chooses an AI wants to know how it is now. */
const CHOICE_MS = 5000

/** The AIs that only a look at their programs tells about. */
const OTHERS = ['codex', 'gemini'] as const
export type ProbedId = (typeof OTHERS)[number]

const CLAUDE: ProviderState = { id: 'claude', state: 'ready', version: null, note: null }

interface StatusDeps {
  /** Ends early, and cleans up, when the signal fires. */
  probe(id: ProbedId, stopped: AbortSignal): Promise<ProviderState>
  clock: Clock
}

export type ProviderStatus = ReturnType<typeof providerStatus>

/** Which AI can be used on this PC, found out by one look for all who ask at the same time. */
export const providerStatus = ({ probe, clock }: StatusDeps) => {
  let known: { states: ProviderState[]; at: number } | null = null
  let looking: Promise<ProviderState[]> | null = null
  const ending = new AbortController()
  const probes = new Set<Promise<unknown>>()

  const knownFor = (ms: number) => (known && isRecent(known.at, ms, clock) ? known.states : null)

  /** A program that hangs or fails leaves its AI unknown. */
  const probed = (id: ProbedId) =>
    new Promise<ProviderState>((resolve) => {
      const unknown = () => resolve({ id, state: 'unknown', version: null, note: null })
      const timer = clock.setTimeout(unknown, PROBE_TIMEOUT_MS)
      const start = async () => probe(id, ending.signal)
      const probing = start()
        .then(resolve, unknown)
        .finally(() => {
          clock.clearTimeout(timer)
          probes.delete(probing)
        })
      probes.add(probing)
    })

  const look = (): Promise<ProviderState[]> => {
    const mine = Promise.all(OTHERS.map(probed)).then((others) => {
      const states = [CLAUDE, ...others]
      // After a `forget` this look still answers those who wait for it, but it is out of date.
      if (looking === mine) {
        looking = null
        known = { states, at: clock.now() }
      }
      return states
    })
    looking = mine
    return mine
  }

  const all = async (refresh = false): Promise<ProviderState[]> =>
    (!refresh && knownFor(CACHE_MS)) || looking || look()

  return {
    all,
    /** What the latest look found; never looks. */
    peek: (): ProviderState[] | null => known?.states ?? null,
    /** Something has changed, so the next one who asks causes a new look. */
    forget(): void {
      known = null
      looking = null
    },
    /** Why the AI cannot be chosen now, or null. One that could not be found out may be tried. */
    async blocked(id: ProviderId): Promise<string | null> {
      if (id === 'claude') return null
      const found = (knownFor(CHOICE_MS) ?? (await all(true))).find((one) => one.id === id)
      if (!found || found.state === 'ready' || found.state === 'unknown') return null
      return found.note ?? PROVIDER_COPY.notYet
    },
    /** Done once nothing is left of the programs that were started to be looked at. */
    async stop(): Promise<void> {
      ending.abort()
      await Promise.all(probes)
    },
  }
}
