import { type MemoryReading, noRoomForOneMore } from '../../agents'
import type { Clock, Timer } from '../../core'
import type { Conversation } from '../conversation'
import type { Session } from '../session'

const SLOT_RETRY_MS = 30_000

interface ChildSlotsDeps {
  clock: Clock
  /** The conversations that may have an agent. */
  sessions(): Iterable<Session>
  memory(): MemoryReading
  /** Whether a coordinator gives the conversation its work; those wait until the person's own have begun. */
  coordinated(key: string): boolean
  /** No child is alive any more, and none is about to follow. */
  allEnded(): void
}

/** Decides who may start an agent child, each of which needs much memory. The assistant always may. */
export class ChildSlots {
  private live = 0
  private ended = false
  private retry: Timer | null = null
  private stopped = false

  constructor(private readonly deps: ChildSlotsDeps) {}

  /** The agent children alive now, of every kind of conversation. */
  get liveChildren(): number {
    return this.live
  }

  mayStart(asking: Conversation): boolean {
    if (this.stopped) return false
    if (asking.kind === 'zun') return true
    const others = [...this.deps.sessions()].filter(
      (session) => session !== asking && session.usesSlots && session.holdsSlot,
    )
    const full = noRoomForOneMore(others.length, this.deps.memory())
    if (!full || (full === 'memory' && releaseOldest(others))) return true
    // Their agents end their turns, and then one of them can be released.
    if (full === 'memory') for (const session of others) session.makeWay()
    this.retryLater()
    return false
  }

  onChildCount(delta: 1 | -1): void {
    this.live += delta
    this.ended ||= delta < 0
    if (delta < 0) this.freed()
  }

  /** A slot may have come free. */
  freed(): void {
    this.wakeWaiting()
    if (!this.ended || this.live > 0 || [...this.deps.sessions()].some(({ switching }) => switching)) return
    this.ended = false
    this.deps.allEnded()
  }

  /** Lets those that wait try again: the person's own before coordinated ones, the longest waiting first. */
  private wakeWaiting(): void {
    if (this.stopped) return
    const waiting = [...this.deps.sessions()].filter((session) => session.waiting)
    const late = new Map(waiting.map((session) => [session, Number(this.deps.coordinated(session.key))]))
    waiting.sort((a, b) => (late.get(a) ?? 0) - (late.get(b) ?? 0) || a.updatedAt - b.updatedAt)
    for (const session of waiting) session.wake()
  }

  /** From now on no child starts and nobody is woken. */
  stop(): void {
    this.stopped = true
    if (this.retry) this.deps.clock.clearTimeout(this.retry)
    this.retry = null
  }

  private retryLater(): void {
    this.retry ??= this.deps.clock.setTimeout(() => {
      this.retry = null
      this.wakeWaiting()
    }, SLOT_RETRY_MS)
  }
}

/** Closes the child that has been idle for longest, if any is; one that has planned to look again only for want of others. */
const releaseOldest = (sessions: Session[]): boolean =>
  sessions
    .filter((session) => session.idleChild)
    .sort((a, b) => Number(a.plansToWake) - Number(b.plansToWake) || a.updatedAt - b.updatedAt)[0]
    ?.release() ?? false
