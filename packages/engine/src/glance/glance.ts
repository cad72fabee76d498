import type { Approval, EngineEvent, EngineEventType, GlassState, WaitNotice } from '@pelmoria/contract'
import type { AskedApproval } from '../approvals'
import type { Emit } from '../core'
import { glassKey, glassState } from './glass-state'
import { type WaitContext, waitNotice } from './wait-notice'

/** Events that may change the glance. */
const GLASS_TRIGGERS: readonly EngineEventType[] = [
  'approval.requested',
  'approval.decided',
  'phase',
  'turn.started',
  'turn.ended',
  'session.changed',
  'session.removed',
]

interface GlanceDeps {
  /** The approvals that wait for the person, oldest first. */
  pending(): AskedApproval[]
  placeOf(sessionKey: string): WaitContext
  /** The number of conversations that are working. */
  working(): number
  emit: Emit
  /** Informs the person that an approval waits. */
  waiting?(notice: WaitNotice): void
}

/** A short summary of what waits for the person and what works for them. */
export class Glance {
  private reportedAppearance: string | null = null
  private checkScheduled = false

  constructor(private readonly deps: GlanceDeps) {}

  state(): GlassState {
    const { pending, working } = this.deps
    return glassState(pending(), this.noticeOf, working())
  }

  /** Must be called before the pages get the event, so that the person's notice exists by then. */
  readonly onEvent = (event: EngineEvent): void => {
    if (GLASS_TRIGGERS.includes(event.type)) this.scheduleCheck()
    if (event.type === 'approval.requested') this.deps.waiting?.(this.noticeOf(event.approval))
  }

  private readonly noticeOf = (approval: Approval): WaitNotice =>
    waitNotice(approval, this.deps.placeOf(approval.sessionKey))

  /** Reports a visible change of the summary, once for all events of the current task. */
  private scheduleCheck(): void {
    if (this.checkScheduled) return
    this.checkScheduled = true
    queueMicrotask(() => {
      this.checkScheduled = false
      const appearance = this.currentKey()
      if (appearance === null || appearance === this.reportedAppearance) return
      this.reportedAppearance = appearance
      this.deps.emit({ type: 'glass.changed' })
    })
  }

  /** Differs whenever the summary looks different. */
  private currentKey(): string | null {
    try {
      return glassKey(this.state())
    } catch {
      return null // The engine has stopped meanwhile.
    }
  }
}
