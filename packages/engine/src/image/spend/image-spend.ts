import type { ImageSettings, MethodParams } from '@pelmoria/contract'
import { type Core, localDate } from '../../core'
import { roundUsd } from '../flow/usd'
import { changeImageSettings, readImageSettings } from './image-settings'
import { isSameStep, originOf, type SpendOrigin, type SpendRow, SpendRows, type Step } from './spend-rows'

/** A step with a price. */
export interface PricedStep {
  nodeId: string
  usd: number
  /** The id of the clip that the step needs, if known. A clip that is already ordered is not paid again. */
  clip?: string
}

/** A clip that is being made, as read from its saved job. */
export interface OrderedClip extends Step {
  clip: string
  /** Price at the time of the order. */
  usd: number
  orderedAt: number
}

/** Which step paid for a clip, and how much. */
export interface ClipPayment extends Pick<Step, 'runId' | 'nodeId'> {
  usd: number
}

/**
 * The ledger of everything that generation costs. When a run begins, the price of its paid steps is reserved
 * ("promised"). Each step is booked once its cost is known. Until then its estimate counts towards the limits, also
 * after a crash.
 */
export class ImageSpend {
  private readonly rows: SpendRows
  private readonly earlierSessions

  constructor(private readonly core: Pick<Core, 'db' | 'writes' | 'clock' | 'settings'>) {
    this.rows = new SpendRows(core)
    this.earlierSessions = core.db
      .prepare<[string], string>(
        `WITH RECURSIVE earlier (key) AS (
           SELECT ? UNION SELECT from_key FROM handoffs JOIN earlier ON to_key = key WHERE status = 'done'
         ) SELECT key FROM earlier`,
      )
      .pluck()
  }

  /** The sum that was booked since local midnight, for one origin or for both. */
  today(origin?: SpendOrigin): number {
    const day = localDate(this.core.clock.now())
    const origins: readonly SpendOrigin[] = origin ? [origin] : ['here', 'remote']
    return roundUsd(origins.reduce((sum, one) => sum + this.rows.bookedOn(day, one), 0))
  }

  /** The sum that was booked for the conversation and its predecessors. */
  conversation(sessionKey: string): number {
    return roundUsd(
      this.earlierSessions.all(sessionKey).reduce((sum, key) => sum + this.rows.bookedUsdIn(key), 0),
    )
  }

  /** Today's sum, including everything reserved and these steps. */
  todayWith(steps: readonly PricedStep[], origin?: SpendOrigin): number {
    return this.today(origin) + this.dueWith(steps, (row) => !origin || originOf(row) === origin)
  }

  /** What the conversation has spent and reserved, plus the price of these steps. */
  conversationWith(steps: readonly PricedStep[], sessionKey: string): number {
    const keys = this.earlierSessions.all(sessionKey)
    return this.conversation(sessionKey) + this.dueWith(steps, (row) => keys.includes(row.sessionKey ?? ''))
  }

  /**
   * Reserves the price of a run's steps. Call it synchronously after the limits were checked. Otherwise two runs could
   * both pass the check and together exceed a limit.
   */
  reserve(run: Omit<Step, 'nodeId'>, steps: readonly PricedStep[]): void {
    const open = this.rows.open()
    const { runId, sessionKey } = run
    this.rows.put(
      steps.map((step) => {
        const { nodeId, usd } = step
        return { runId, nodeId, sessionKey, usd, state: 'promised', clip: orderedClip(step, open) }
      }),
    )
  }

  /** Call it before the step's model is called: after a crash nobody can tell what a begun step has cost. */
  begin(step: Step): void {
    const row = this.findOpenRow(step)
    // A share in another step's clip costs nothing itself.
    if (row?.clip === null) this.rows.put([{ ...row, state: 'begun' }])
  }

  /** Books what a step has cost. An invalid amount leaves the estimate. */
  record({ usd, ...step }: Step & { usd: number }): void {
    const row = this.findOpenRow(step)
    if (row && isOrdered(row)) return // the clip is booked by `recordClip`
    const cost = Number.isFinite(usd) && usd >= 0 ? usd : (row?.usd ?? 0)
    if (row || cost > 0) this.rows.put([{ clip: null, ...step, ...row, usd: cost, state: 'booked' }])
  }

  /** Frees the money of steps that the ended run never began. */
  release(runId: string): void {
    const left = this.rows.open().filter((row) => row.runId === runId && row.state === 'promised')
    this.rows.put(left.map((row) => ({ ...row, usd: 0 })))
  }

  /** Whether money is reserved for the step itself, and not just a share in another step's clip. */
  isReserved(step: Step): boolean {
    return this.findOpenRow(step)?.clip === null
  }

  /**
   * Records that the step has ordered a clip, in place of any earlier order of this clip. Unless the provider cancels
   * the clip, it has to be paid even if the run is stopped.
   */
  recordOrder(step: Step, clip: string, usd: number): void {
    const former = this.orderOf(clip)
    this.rows.put([
      ...(former ? [{ ...former, usd: 0 }] : []),
      { ...this.payerOf(step), usd, state: 'begun', clip },
    ])
  }

  /**
   * Records which steps wait for an ordered clip. The first of them pays, since the step that ordered it may no longer
   * wait.
   */
  shareClip(clip: string, [payer, ...others]: readonly Step[]): void {
    const ordered = this.orderOf(clip)
    if (!ordered || !payer) return
    const sharing = others.flatMap((step) => this.findOpenRow(step) ?? []).map((row) => ({ ...row, clip }))
    // Moves the price from the step that ordered the clip to the one that pays.
    const paying = isSameStep(ordered, payer)
      ? []
      : [
          { ...ordered, usd: 0 },
          { ...ordered, ...this.payerOf(payer) },
        ]
    this.rows.put([...sharing, ...paying])
  }

  /** The price of an ordered clip that is not booked yet. */
  dueFor(clip: string): number | undefined {
    return this.orderOf(clip)?.usd
  }

  /** Books an ordered clip once. Without an amount its estimate is booked. */
  recordClip(clip: string, usd?: number): ClipPayment | undefined {
    const ordered = this.orderOf(clip)
    if (!ordered) return undefined
    const { runId, nodeId } = ordered
    const cost = usd ?? ordered.usd
    // The other steps that need the clip get it for free.
    const others = this.rows.open().filter((row) => row.clip === clip && !isSameStep(row, ordered))
    this.rows.put([{ ...ordered, usd: cost, state: 'booked' }, ...others.map((row) => ({ ...row, usd: 0 }))])
    return { runId, nodeId, usd: cost }
  }

  /** The payment for a clip that was ordered at that time, if it is booked. */
  paymentFor(clip: string, orderedAt: number): ClipPayment | undefined {
    return this.rows.paymentFor(clip, orderedAt)
  }

  /** Number and price of a run's clips that are still being made. */
  unfinishedClips(runId: string): { clips: number; usd: number } {
    const ordered = this.rows.open().filter((row) => row.runId === runId && isOrdered(row))
    return { clips: ordered.length, usd: roundUsd(ordered.reduce((sum, { usd }) => sum + usd, 0)) }
  }

  /**
   * Books the steps that an earlier process had begun, and drops those that it had not. Steps of the `resumed` clips
   * stay open, since these are waited for again.
   */
  closeInterruptedSteps(resumed: readonly OrderedClip[]): void {
    const left = this.rows
      .open()
      .filter((row) => !isOrdered(row) || !resumed.some(({ clip }) => clip === row.clip))
    this.rows.put(
      // A row of $0 is removed.
      left.map((row) => (row.state === 'promised' ? { ...row, usd: 0 } : { ...row, state: 'booked' })),
    )
    for (const order of resumed) this.adopt(order)
  }

  /** Adds a saved job to the ledger if an older version has not recorded it there. */
  adopt({ clip, usd, orderedAt, ...step }: OrderedClip): void {
    const isKnown = this.orderOf(clip) || this.rows.wasBooked({ ...step, clip, since: orderedAt })
    if (!isKnown) this.recordOrder(step, clip, usd)
  }

  settings(): ImageSettings {
    return readImageSettings(this.core.settings)
  }

  setSettings(change?: MethodParams<'image.setSettings'>): ImageSettings {
    return changeImageSettings(this.core.settings, change)
  }

  private findOpenRow(step: Pick<Step, 'runId' | 'nodeId'>): SpendRow | undefined {
    return this.rows.open().find((row) => isSameStep(row, step))
  }

  /** The step under its conversation's current key: the history may have moved to another key since the run began. */
  private payerOf({ runId, nodeId, sessionKey }: Step): Step {
    return { runId, nodeId, sessionKey: this.findOpenRow({ runId, nodeId })?.sessionKey ?? sessionKey }
  }

  /** The ledger row of a clip that is ordered and not booked yet. */
  private orderOf(clip: string): SpendRow | undefined {
    return this.rows.open().find((row) => isOrdered(row) && row.clip === clip)
  }

  /**
   * The cost of these steps and of the unbooked rows that `counts` selects. Steps that share a clip pay for it once.
   */
  private dueWith(steps: readonly PricedStep[], counts: (row: SpendRow) => boolean): number {
    const open = this.rows.open()
    const wanted = steps.map((step) => ({ usd: step.usd, clip: orderedClip(step, open) }))
    return dueUsd([...open.filter(counts), ...wanted])
  }
}

const isOrdered = ({ state, clip }: SpendRow): boolean => state === 'begun' && clip !== null

/** The step's clip if it is already ordered, so that it costs nothing more. Null otherwise. */
const orderedClip = ({ clip }: PricedStep, open: readonly SpendRow[]): string | null =>
  clip !== undefined && open.some((row) => isOrdered(row) && row.clip === clip) ? clip : null

/** The sum of these prices. Steps that wait for the same clip pay for it once. */
const dueUsd = (due: readonly Pick<SpendRow, 'usd' | 'clip'>[]): number => {
  const clips = new Map<string, number>()
  let sum = 0
  for (const { usd, clip } of due) {
    if (clip === null) sum += usd
    else clips.set(clip, Math.max(usd, clips.get(clip) ?? 0))
  }
  return [...clips.values()].reduce((total, usd) => total + usd, sum)
}
