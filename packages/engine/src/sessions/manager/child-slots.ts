import { type MemoryReading, noRoomForOneMore } from '../../agents'
import type { Clock, Timer } from '../../core'
import { idleChild, release } from '../child/idle-close'
import type { Conversation } from '../conversation'
import { wake } from '../limits/limit-wait'
import type { Session } from '../session'

const SLOT_RETRY_MS = 30_000

interface ChildSlotsDeps {
  clock: Clock
  /** The conversations that may have an agent. */
  sessions(): Iterable<Session>
  memory(): MemoryReading
  /** Whether the conversation works for a coordinator. Such conversations get free slots last. */
  coordinated(key: string): boolean
  /** Called when the last child has ended and none is about to replace it. */
  allEnded(): void
}

/** Decides when an agent child may start, since each one needs much memory. The assistant's child may always start. */
export class ChildSlots {
  private live = 0
  private hasChildEnded = false
  private retryTimer: Timer | null = null
  private stopped = false

  constructor(private readonly deps: ChildSlotsDeps) {}

  /** The number of running agent children, those of the assistant and of checks included. */
  get liveChildren(): number {
    return this.live
  }

  /**
   * Whether an agent may start for this conversation. If memory is short, closes the agent that has been idle for
   * longest. If no agent may start now, waiting conversations are retried later.
   */
  mayStart(asking: Conversation): boolean {
    if (this.stopped) return false
    if (asking.kind === 'zun') return true
    const others = [...this.deps.sessions()].filter(
      (session) => session !== asking && session.usesSlots && session.holdsSlot,
    )
    const shortage = noRoomForOneMore(others.length, this.deps.memory())
    if (!shortage || (shortage === 'memory' && releaseOldest(others))) return true
    // Agents that have stalled end their turns now, so that a later attempt can close one.
    if (shortage === 'memory') for (const session of others) session.endStall()
    this.retryLater()
    return false
  }

  onChildCount(delta: 1 | -1): void {
    this.live += delta
    this.hasChildEnded ||= delta < 0
    if (delta < 0) this.onSlotFreed()
  }

  /**
   * Called when a slot may be free. Lets waiting conversations try again, and reports when the last agent has ended.
   */
  onSlotFreed(): void {
    this.wakeWaiting()
    const isSwitching = [...this.deps.sessions()].some(({ childState }) => childState.switching)
    if (!this.hasChildEnded || this.live > 0 || isSwitching) return
    this.hasChildEnded = false
    this.deps.allEnded()
  }

  /**
   * Lets waiting conversations try again. The person's own come before coordinated ones, and among those the longest
   * waiting first.
   */
  private wakeWaiting(): void {
    if (this.stopped) return
    const waiting = [...this.deps.sessions()].filter((session) => session.waitsForSlot)
    const isCoordinated = new Map(
      waiting.map((session) => [session, Number(this.deps.coordinated(session.key))]),
    )
    waiting.sort(
      (a, b) => (isCoordinated.get(a) ?? 0) - (isCoordinated.get(b) ?? 0) || a.updatedAt - b.updatedAt,
    )
    for (const session of waiting) wake(session)
  }

  /** From now on no child starts, and waiting conversations are not retried. */
  stop(): void {
    this.stopped = true
    if (this.retryTimer) this.deps.clock.clearTimeout(this.retryTimer)
    this.retryTimer = null
  }

  private retryLater(): void {
    this.retryTimer ??= this.deps.clock.setTimeout(() => {
      this.retryTimer = null
      this.wakeWaiting()
    }, SLOT_RETRY_MS)
  }
}

/**
 * Closes the child that has been idle for longest. Children with a scheduled wake-up are closed only if there are no
 * others. Returns whether one was closed.
 */
const releaseOldest = (sessions: Session[]): boolean => {
  const [oldest] = sessions
    .filter(idleChild)
    .sort((a, b) => Number(a.plansToWake) - Number(b.plansToWake) || a.updatedAt - b.updatedAt)
  return oldest !== undefined && release(oldest)
}
