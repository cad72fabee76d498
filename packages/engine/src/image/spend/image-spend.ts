import type { ImageSettings, MethodParams } from '@pelmoria/contract'
import { type Core, localDate } from '../../core'
import { roundUsd } from '../flow/usd'
import { changeImageSettings, readImageSettings } from './image-settings'
import { isSameStep, originOf, type SpendOrigin, type SpendRow, SpendRows, type Step } from './spend-rows'

/** A step that a run may pay for. */
export interface PricedStep {
  nodeId: string
  usd: number
  /** The clip that it wants, where that is known. One that is ordered already costs nothing more. */
  clip?: string
}

/** A clip that a model makes, as its saved job tells it. */
export interface OrderedClip extends Step {
  clip: string
  /** Its price as it was ordered. */
  usd: number
  orderedAt: number
}

/** The run that pays for a clip, and how much. */
export interface ClipPayment extends Pick<Step, 'runId' | 'nodeId'> {
  usd: number
}

/**
 * The one ledger of what generation costs, and the limits that the person set. A run's paid steps are promised when it
 * may begin, and each is booked once its cost is known. Until then its estimate counts, also after a kill.
 */
export class ImageSpend {
  private readonly rows: SpendRows
  private readonly earlier

  constructor(private readonly core: Pick<Core, 'db' | 'writes' | 'clock' | 'settings'>) {
    this.rows = new SpendRows(core)
    this.earlier = core.db
      .prepare<[string], string>(
        `WITH RECURSIVE earlier (key) AS (
           SELECT ? UNION SELECT from_key FROM handoffs JOIN earlier ON to_key = key WHERE status = 'done'
         ) SELECT key FROM earlier`,
      )
      .pluck()
  }

  /** Booked since local midnight, of both origins unless one is named. */
  today(origin?: SpendOrigin): number {
    const day = localDate(this.core.clock.now())
    const origins: readonly SpendOrigin[] = origin ? [origin] : ['here', 'remote']
    return roundUsd(origins.reduce((sum, one) => sum + this.rows.bookedOn(day, one), 0))
  }

  /** Booked in the conversation and in those that were handed over to it. */
  conversation(sessionKey: string): number {
    return roundUsd(this.earlier.all(sessionKey).reduce((sum, key) => sum + this.rows.bookedIn(key), 0))
  }

  /** What today comes to with everything that is promised, and with these steps. */
  todayWith(steps: readonly PricedStep[], origin?: SpendOrigin): number {
    return this.today(origin) + this.dueWith(steps, (row) => !origin || originOf(row) === origin)
  }

  /** The same for a conversation. */
  conversationWith(steps: readonly PricedStep[], sessionKey: string): number {
    const keys = this.earlier.all(sessionKey)
    return this.conversation(sessionKey) + this.dueWith(steps, (row) => keys.includes(row.sessionKey ?? ''))
  }

  /** The run may begin. Call it in the turn in which the limits were asked, or two runs could pass one together. */
  promise(run: Omit<Step, 'nodeId'>, steps: readonly PricedStep[]): void {
    const open = this.rows.open()
    const { runId, sessionKey } = run
    this.rows.put(
      steps.map((step) => {
        const { nodeId, usd } = step
        return { runId, nodeId, sessionKey, usd, state: 'promised', clip: orderedClip(step, open) }
      }),
    )
  }

  /** The step's model is about to be called: from now on a kill leaves a cost that nobody can tell. */
  begin(step: Step): void {
    const row = this.openRow(step)
    if (row?.clip === null) this.rows.put([{ ...row, state: 'begun' }])
  }

  /** Books what a step has cost. An amount that is none leaves the estimate. */
  record({ usd, ...step }: Step & { usd: number }): void {
    const row = this.openRow(step)
    if (row && isOrdered(row)) return // the clip has its own booking
    const cost = Number.isFinite(usd) && usd >= 0 ? usd : (row?.usd ?? 0)
    if (row || cost > 0) this.rows.put([{ clip: null, ...step, ...row, usd: cost, state: 'booked' }])
  }

  /** The run has ended: what it had not begun is free again. */
  release(runId: string): void {
    const left = this.rows.open().filter((row) => row.runId === runId && row.state === 'promised')
    this.rows.put(left.map((row) => ({ ...row, usd: 0 })))
  }

  /** Whether money was promised to the step itself, and not only a share in a clip that another one ordered. */
  isPromised(step: Step): boolean {
    return this.openRow(step)?.clip === null
  }

  /** The step orders a clip, which has to be paid whatever becomes of the run. */
  order(step: Step, clip: string, usd: number): void {
    const former = this.orderOf(clip)
    this.rows.put([
      ...(former ? [{ ...former, usd: 0 }] : []),
      { ...this.payerOf(step), usd, state: 'begun', clip },
    ])
  }

  /** These steps wait for an ordered clip. The first pays for it, in place of the one that ordered it. */
  shareClip(clip: string, [payer, ...others]: readonly Step[]): void {
    const ordered = this.orderOf(clip)
    if (!ordered || !payer) return
    const sharing = others.flatMap((step) => this.openRow(step) ?? []).map((row) => ({ ...row, clip }))
    const paying = isSameStep(ordered, payer)
      ? []
      : [
          { ...ordered, usd: 0 },
          { ...ordered, ...this.payerOf(payer) },
        ]
    this.rows.put([...sharing, ...paying])
  }

  /** The price of an ordered clip that has not been booked. */
  dueFor(clip: string): number | undefined {
    return this.orderOf(clip)?.usd
  }

  /** Books an ordered clip, once; without an amount the estimate stands. */
  recordClip(clip: string, usd?: number): ClipPayment | undefined {
    const ordered = this.orderOf(clip)
    if (!ordered) return undefined
    const { runId, nodeId } = ordered
    const cost = usd ?? ordered.usd
    // The others that want it get it for nothing.
    const others = this.rows.open().filter((row) => row.clip === clip && !isSameStep(row, ordered))
    this.rows.put([{ ...ordered, usd: cost, state: 'booked' }, ...others.map((row) => ({ ...row, usd: 0 }))])
    return { runId, nodeId, usd: cost }
  }

  /** The clips that go on being made for a run, and what they may cost. */
  orderedBy(runId: string): { clips: number; usd: number } {
    const ordered = this.rows.open().filter((row) => row.runId === runId && isOrdered(row))
    return { clips: ordered.length, usd: roundUsd(ordered.reduce((sum, { usd }) => sum + usd, 0)) }
  }

  /** Settles what an earlier process has left open. `waited` are the clips that are waited for again. */
  reopen(waited: readonly OrderedClip[]): void {
    const left = this.rows
      .open()
      .filter((row) => !isOrdered(row) || !waited.some(({ clip }) => clip === row.clip))
    this.rows.put(
      left.map((row) => (row.state === 'promised' ? { ...row, usd: 0 } : { ...row, state: 'booked' })),
    )
    for (const order of waited) this.adopt(order)
  }

  /** Counts a saved job that the ledger does not know, such as one of an older version. */
  adopt({ clip, usd, orderedAt, ...step }: OrderedClip): void {
    const isKnown = this.orderOf(clip) || this.rows.wasBooked({ ...step, clip, since: orderedAt })
    if (!isKnown) this.order(step, clip, usd)
  }

  settings(): ImageSettings {
    return readImageSettings(this.core.settings)
  }

  setSettings(change?: MethodParams<'image.setSettings'>): ImageSettings {
    return changeImageSettings(this.core.settings, change)
  }

  private openRow(step: Pick<Step, 'runId' | 'nodeId'>): SpendRow | undefined {
    return this.rows.open().find((row) => isSameStep(row, step))
  }

  /** The conversation may have put its history aside since the run began. */
  private payerOf({ runId, nodeId, sessionKey }: Step): Step {
    return { runId, nodeId, sessionKey: this.openRow({ runId, nodeId })?.sessionKey ?? sessionKey }
  }

  private orderOf(clip: string): SpendRow | undefined {
    return this.rows.open().find((row) => isOrdered(row) && row.clip === clip)
  }

  private dueWith(steps: readonly PricedStep[], counts: (row: SpendRow) => boolean): number {
    const open = this.rows.open()
    const wanted = steps.map((step) => ({ usd: step.usd, clip: orderedClip(step, open) }))
    return dueUsd([...open.filter(counts), ...wanted])
  }
}

const isOrdered = ({ state, clip }: SpendRow): boolean => state === 'begun' && clip !== null

const orderedClip = ({ clip }: PricedStep, open: readonly SpendRow[]): string | null =>
  clip !== undefined && open.some((row) => isOrdered(row) && row.clip === clip) ? clip : null

/** Steps that wait for the same clip pay for it once. */
const dueUsd = (due: readonly Pick<SpendRow, 'usd' | 'clip'>[]): number => {
  const clips = new Map<string, number>()
  let sum = 0
  for (const { usd, clip } of due) {
    if (clip === null) sum += usd
    else clips.set(clip, Math.max(usd, clips.get(clip) ?? 0))
  }
  return [...clips.values()].reduce((total, usd) => total + usd, sum)
}
