import type { CheckDefinition } from '../check-definition'
import { type Cron, parseCron, previousAt } from '../cron'
import { CHECK_COPY } from '../texts'
import { type CheckStore, DEFAULT_BRIEFING_AT } from './check-store'
import type { RunnerDeps } from './runner-deps'
import { CATCH_UP_MS, type SlotTimers } from './slot-timers'

/** The key of the briefing's timer. Events have it in place of a check's id. */
const BRIEFING = '__briefing'
const HHMM = /^([01]\d|2[0-3]):[0-5]\d$/

interface BriefingDeps extends Pick<RunnerDeps, 'clock' | 'emit' | 'log' | 'zun'> {
  store: CheckStore
  timers: SlotTimers
  checks: ReadonlyMap<string, CheckDefinition>
}

/** Posts the collected cards of checks once a day in one message. Runs only if at least one check uses the briefing. */
export class MorningBriefing {
  constructor(private readonly deps: BriefingDeps) {}

  setTime(hhmm: string): void {
    if (!HHMM.test(hhmm)) throw new Error(CHECK_COPY.badTime)
    this.deps.store.briefingAt = hhmm
    this.deps.log('check.briefing-at', null, { at: hhmm })
    this.schedule()
  }

  schedule(): void {
    const cron = this.cron()
    if (cron) this.deps.timers.repeat(BRIEFING, cron, (slot) => this.deliver(slot))
    else this.deps.timers.cancel(BRIEFING)
  }

  /** The time of a recently missed briefing, or null. */
  missedSlot(): number | null {
    const { clock, store } = this.deps
    const cron = this.cron()
    const slot = cron && previousAt(cron, clock.now(), CATCH_UP_MS)
    return slot !== null && store.briefingLast < slot ? slot : null
  }

  deliver(slot: number): void {
    const { store, checks, zun, clock, log, emit } = this.deps
    store.briefingLast = slot
    const runs = store.held()
    if (runs.length === 0) return
    const text = runs
      .flatMap(({ checkId, cards }) =>
        cards.map((card) => `### ${checks.get(checkId)?.title ?? checkId}\n\n${card}`),
      )
      .join('\n\n')
    const message = zun.post('assistant', text, { kind: 'briefing' })
    store.markDelivered(
      runs.map(({ runId }) => runId),
      clock.now(),
    )
    log('briefing.posted', null, { runs: runs.length, chars: text.length })
    emit({ type: 'check.posted', checkId: BRIEFING, message })
  }

  private cron(): Cron | null {
    const { store, checks } = this.deps
    if (![...checks.values()].some(({ briefing }) => briefing)) return null
    const [hour, minute] = (HHMM.test(store.briefingAt) ? store.briefingAt : DEFAULT_BRIEFING_AT).split(':')
    return parseCron(`${minute} ${hour} * * *`)
  }
}
