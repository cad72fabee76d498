import { type Approval, fields, text } from '@pelmoria/contract'
import type { ApprovalStore } from '../approvals'
import { type Core, repeat } from '../core'
import type { Conversation } from '../sessions'
import type { DispatchAlert } from './central-answers'
import type { DispatchCalls } from './dispatch-service'
import { DISPATCH_ALERT_COPY } from './texts'

const RESEND_TOOL = 'dispatch:resend'
const EVERY_MS = 15_000
const ORDER_ID = /^[0-9A-Z]{26}$/

interface AlertDeps extends Pick<Core, 'clock' | 'emit' | 'log'> {
  calls: Pick<DispatchCalls, 'alerts' | 'resend'>
  approvals: Pick<ApprovalStore, 'create' | 'pending' | 'waitFor'>
  assistant: Pick<Conversation, 'key' | 'post'>
  /** Whether the dispatch app is on and its central program is running. */
  ready(): boolean
}

/**
 * Tells the person of overdue orders: the first time with a card that asks whether to send the order again, then with a
 * note.
 */
export class DispatchAlerts {
  private stopChecking = () => {}
  private isChecking = false
  private stopped = false

  constructor(private readonly deps: AlertDeps) {
    // Subscribe now, not in `start`: the window opens before that, and the person may answer at once.
    const { approvals, assistant } = deps
    for (const card of approvals.pending(assistant.key)) if (card.tool === RESEND_TOOL) this.watch(card)
  }

  start(): void {
    this.stopChecking = repeat(this.deps.clock, EVERY_MS, () => this.tick())
  }

  stop(): void {
    this.stopped = true
    this.stopChecking()
  }

  /** Gets the new alerts and tells the person of them. */
  async tick(): Promise<void> {
    if (this.isChecking || !this.deps.ready()) return
    this.isChecking = true
    const logFailure = (error: unknown) =>
      this.deps.log('dispatch.alerts-failed', null, { error: String(error) })
    const alerts = await this.deps.calls.alerts().catch(logFailure)
    this.isChecking = false
    for (const alert of alerts ?? []) {
      try {
        if (alert.agentActive) this.notifyPerson(alert)
      } catch (error) {
        logFailure(error) // The central program hands out each alert only once, so continue with the others.
      }
    }
  }

  /** Asks the person whether to send the order again. An order that was already repeated is only reported. */
  private notifyPerson({ id: order, action, agentName, attempt, retryOf }: DispatchAlert): void {
    const { approvals, assistant, emit, log } = this.deps
    if (attempt >= 2 || retryOf !== null) {
      assistant.post('assistant', DISPATCH_ALERT_COPY.raise(agentName, action), { kind: 'dispatch' })
      log('dispatch.raised', null, { order, action })
      return
    }
    const approval = approvals.create(
      assistant.key,
      RESEND_TOOL,
      DISPATCH_ALERT_COPY.ask(agentName, action),
      { order },
    )
    log('approval.requested', assistant.key, { id: approval.id, tool: RESEND_TOOL })
    emit({ type: 'approval.requested', approval })
    log('dispatch.reask', null, { order, card: approval.id })
    this.watch(approval)
  }

  /** Waits for the decision on the card, and sends the order again if it is approved. */
  private async watch(card: Approval): Promise<void> {
    const { approvals, assistant, calls, log } = this.deps
    const order = text(fields(card.input).order) ?? ''
    const { status } = await approvals.waitFor(card.id)
    if ((status !== 'approved' && status !== 'edited') || !ORDER_ID.test(order)) return
    await calls.resend(order).catch((error: Error) => {
      log('dispatch.resend-failed', null, { order, error: String(error) })
      if (!this.stopped)
        assistant.post('assistant', DISPATCH_ALERT_COPY.notSent(error.message), { kind: 'dispatch' })
    })
  }
}
