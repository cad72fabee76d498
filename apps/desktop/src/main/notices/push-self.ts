import { randomUUID } from 'node:crypto'
import { type ChatMessage, type EngineEvent, isUuid, type NoticeTarget } from '@pelmoria/contract'
import { createNewIdTest, dropOldest } from './latest'
import type { OpenPush, PushStore } from './push-store'
import { type PendingWait, waitTarget } from './wait'

const OPEN_MAX = 200
const CLOSE_RETRY_MS = 60_000
const CLOSE_WITHIN_MS = 24 * 60 * 60_000
const LONG_TURN_MS = 2 * 60_000

/** In this order: something needs the person's answer, a long turn has finished, every account is at its limit. */
type PushKind = 'wait' | 'done' | 'stuck'

/** Sends a push to the person's phone. With `closing` it withdraws the push that has this ref. */
export type SendPush = (kind: PushKind, ref: string, closing: boolean) => Promise<unknown>

interface PushSelfOptions {
  send: SendPush
  looking(target: NoticeTarget): boolean
  now(): number
  store: PushStore
  newRef?(): string
  later?(run: () => void, ms: number): unknown
}

export const createPushSelf = (options: PushSelfOptions): PushSelf => new PushSelf(options)

/** Sends short pushes to the person's own phone. The push of an approval is withdrawn once it is decided. */
class PushSelf {
  private readonly open: Map<string, OpenPush>
  private readonly isNew = createNewIdTest()
  private readonly turnStarts = new Map<string, number>()
  /** The ids whose withdrawal is being sent. */
  private readonly withdrawing = new Set<string>()
  private lastWithdrawalAt = Number.NEGATIVE_INFINITY
  private retryScheduled = false
  private lastNudge: string | undefined
  private queue: Promise<unknown> = Promise.resolve()

  constructor(private readonly options: PushSelfOptions) {
    const stored = options.store.load().filter(({ id }) => isUuid(id))
    this.open = new Map(stored.slice(-OPEN_MAX).map((entry) => [entry.id, entry]))
    if (this.decidedPushes().length > 0) void this.withdraw()
  }

  waiting({ id, target, tool }: PendingWait): void {
    if (!isOwn(target) || tool === 'pelmoria_pm_ask' || !isUuid(id)) return
    if (!this.isNew(id) || this.options.looking(target)) return
    dropOldest(this.open.set(id, { id, at: this.options.now() }), OPEN_MAX)
    this.save()
    void this.push('wait', id, false)
  }

  /** Reminds the person of pending decisions. Replaces the previous reminder. */
  nudge(): void {
    if (this.lastNudge) void this.push('wait', this.lastNudge, true)
    this.lastNudge = this.newRef()
    void this.push('wait', this.lastNudge, false)
  }

  onEvent(event: EngineEvent): void {
    const now = this.options.now()
    if (event.type === 'approval.decided') this.handleDecision(event.approval.id)
    else if (now - this.lastWithdrawalAt >= CLOSE_RETRY_MS && this.decidedPushes().length > 0)
      void this.withdraw() // the retry timer may be late, since it stands still while the PC sleeps

    if (event.type === 'turn.started') this.turnStarts.set(event.sessionKey, now)
    if (event.type === 'turn.ended') this.turnEnded(event.sessionKey, event.status === 'done', now)
    if (event.type === 'message') this.handleMessage(event.sessionKey, event.message)
    if (event.type === 'session.removed') this.turnStarts.delete(event.key)
  }

  private handleDecision(id: string): void {
    const entry = this.open.get(id)
    if (!entry || entry.closing) return
    this.open.set(id, { ...entry, closing: true })
    this.save()
    void this.withdraw()
  }

  private turnEnded(sessionKey: string, done: boolean, now: number): void {
    const started = this.turnStarts.get(sessionKey)
    this.turnStarts.delete(sessionKey)
    if (done && started !== undefined && now - started >= LONG_TURN_MS)
      this.pushUnlessSeen('done', sessionKey)
  }

  private handleMessage(sessionKey: string, { id, role, meta }: ChatMessage): void {
    if (role === 'system' && meta?.kind === 'all-limited' && this.isNew(id))
      this.pushUnlessSeen('stuck', sessionKey)
  }

  private pushUnlessSeen(kind: PushKind, sessionKey: string): void {
    const target = waitTarget({ sessionKey, projectId: null })
    if (isOwn(target) && !this.options.looking(target)) void this.push(kind, this.newRef(), false)
  }

  /** Withdraws the pushes of decided approvals. Failed withdrawals are retried later. */
  private async withdraw(): Promise<void> {
    const { now, later = unrefTimer } = this.options
    this.lastWithdrawalAt = now()
    const due = this.decidedPushes().filter(({ id }) => !this.withdrawing.has(id))
    await Promise.all(
      due.map(async ({ id, at }) => {
        this.withdrawing.add(id)
        if (now() - at > CLOSE_WITHIN_MS || (await this.push('wait', id, true))) {
          this.open.delete(id)
          this.save()
        }
        this.withdrawing.delete(id)
      }),
    )
    if (this.retryScheduled || this.decidedPushes().length === 0) return
    this.retryScheduled = true
    later(() => {
      this.retryScheduled = false
      void this.withdraw()
    }, CLOSE_RETRY_MS)
  }

  /**
   * Sends one push after another, so that a withdrawal never overtakes its push. Resolves with whether it was
   * delivered.
   */
  private push(kind: PushKind, ref: string, closing: boolean): Promise<boolean> {
    const delivered = this.queue
      .then(() => this.options.send(kind, ref, closing))
      .then(
        () => true,
        () => false,
      )
    this.queue = delivered
    return delivered
  }

  private decidedPushes(): OpenPush[] {
    return [...this.open.values()].filter(({ closing }) => closing)
  }

  private newRef(): string {
    return this.options.newRef?.() ?? randomUUID()
  }

  private save(): void {
    this.options.store.save([...this.open.values()])
  }
}

/** Whether the target is one of the person's own conversations, not a team room. */
const isOwn = ({ kind }: NoticeTarget): boolean => kind === 'session' || kind === 'zun'

const unrefTimer = (run: () => void, ms: number) => setTimeout(run, ms).unref()
