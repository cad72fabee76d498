import type { Approval, EngineEvent, EngineEventType, GlassState, WaitNotice } from '@pelmoria/contract'
import type { AskedApproval } from '../approvals'
import type { Emit } from '../core'
import { glassKey, glassState } from './glass-state'
import { type WaitContext, waitNotice } from './wait-notice'

/** Events after which the glance may look different. */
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
  /** What waits for the person, oldest first. */
  pending(): AskedApproval[]
  placeOf(sessionKey: string): WaitContext
  /** How many conversations are at work. */
  working(): number
  emit: Emit
  /** Tells the person that something waits. */
  waiting?(notice: WaitNotice): void
}

/** Tells in a few words what waits for the person and what works for them. */
export class Glance {
  private lastKey: string | null = null
  private checking = false

  constructor(private readonly deps: GlanceDeps) {}

  state(): GlassState {
    const { pending, working } = this.deps
    return glassState(pending(), this.noticeOf, working())
  }

  /** Listens before everyone else, so that the person's notice is there when pages hear of a request. */
  readonly onEvent = (event: EngineEvent): void => {
    if (GLASS_TRIGGERS.includes(event.type)) this.check()
    if (event.type === 'approval.requested') this.deps.waiting?.(this.noticeOf(event.approval))
  }

  private readonly noticeOf = (approval: Approval): WaitNotice =>
    waitNotice(approval, this.deps.placeOf(approval.sessionKey))

  /** However much happens at once, it is looked at once, when all of it is done. */
  private check(): void {
    if (this.checking) return
    this.checking = true
    queueMicrotask(() => {
      this.checking = false
      const key = this.keyNow()
      if (key === null || key === this.lastKey) return
      this.lastKey = key
      this.deps.emit({ type: 'glass.changed' })
    })
  }

  private keyNow(): string | null {
    try {
      return glassKey(this.state())
    } catch {
      return null // the engine has stopped meanwhile
    }
  }
}
