import { type Clock, startTimer } from '../core'

/** How long a conversation keeps the lease after its last action. */
export const IDLE_MS = 60_000

export type LeaseRefusal = 'no-turn' | 'busy' | 'one-at-a-time'

interface LeaseDeps {
  /** Whether the conversation has a running turn. */
  running(key: string): boolean
  changed?(holder: string | null): void
  clock: Clock
}

/** Which conversation may operate the desktop: one at a time, and only during its turn. */
export class DesktopLease {
  private holder: string | null = null
  private readonly acting = new Set<string>()
  private cancelIdle = () => {}

  constructor(private readonly deps: LeaseDeps) {}

  get current(): string | null {
    return this.holder
  }

  /** Returns null when the lease is granted for one action, after which `end` must be called. */
  begin(key: string): LeaseRefusal | null {
    if (!this.deps.running(key)) return 'no-turn'
    if (this.holder !== null && this.holder !== key) return 'busy'
    if (this.acting.has(key)) return 'one-at-a-time'
    this.acting.add(key)
    this.setHolder(key)
    return null
  }

  /** Called after each action. The conversation keeps the lease for a minute if its turn still runs. */
  end(key: string): void {
    this.acting.delete(key)
    if (key !== this.holder) return
    if (this.deps.running(key)) {
      this.cancelIdle()
      this.cancelIdle = startTimer(this.deps.clock, IDLE_MS, () => this.setHolder(null))
    } else this.setHolder(null)
  }

  /** Releases the conversation's lease. If an action is still running, its `end` does that. */
  turnEnded(key: string): void {
    if (key === this.holder && !this.acting.has(key)) this.setHolder(null)
  }

  private setHolder(holder: string | null): void {
    this.cancelIdle()
    if (holder === this.holder) return
    this.holder = holder
    try {
      this.deps.changed?.(holder)
    } catch (error) {
      // If `begin` threw here, its caller would never call `end`, and the conversation could not act again.
      console.error('[pelmoria] the change of the desktop lease could not be shown', error)
    }
  }
}
