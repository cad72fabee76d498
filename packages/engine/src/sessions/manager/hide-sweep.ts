/*
 * Archives conversations left unused for 72 hours, once on start and then hourly. Each sweep takes
 * its candidates from the stored conversations, drops those still needed, and splits the rest:
 * loaded ones are archived through their session object, the others in storage within one
 * transaction.
 */
import type { SessionView } from '@pelmoria/contract'
import type { Timer } from '../../core'
import type { Session } from '../session'
import type { SessionManagerDeps } from './session-manager-deps'
import type { StoredSessions } from './stored-sessions'

const HOUR_MS = 60 * 60_000
const HIDE_AFTER_MS = 72 * HOUR_MS
const HIDE_SWEEP_MS = HOUR_MS

interface HideSweepDeps
  extends Pick<
    SessionManagerDeps,
    'db' | 'clock' | 'emit' | 'log' | 'approvals' | 'autoHide' | 'threadsBusy'
  > {
  stored: StoredSessions
  loaded(key: string): Session | undefined
  views(keys: readonly string[]): SessionView[]
}

/** Regularly archives project conversations that nobody uses. */
export class HideSweep {
  private timer: Timer | null = null

  constructor(private readonly deps: HideSweepDeps) {}

  /**
   * Sets the next timer before sweeping, so the series goes on whatever the sweep does. Call
   * `stop` before starting again, since only the latest timer is remembered.
   */
  start(): void {
    this.timer = this.deps.clock.setTimeout(() => this.start(), HIDE_SWEEP_MS)
    this.timer.unref?.()
    try {
      this.run()
    } catch (error) {
      // This can happen on a full disk. The next sweep tries again.
      this.deps.log('session.error', null, { event: 'autohide', error: String(error) })
    }
  }

  stop(): void {
    if (this.timer) this.deps.clock.clearTimeout(this.timer)
    this.timer = null
  }

  /** Archives conversations that have been unused for three days. Returns their keys. */
  run(): string[] {
    const { approvals, autoHide, clock, db, emit, loaded, log, stored, threadsBusy, views } = this.deps
    if (!autoHide()) return []
    const now = clock.now()
    const asking = new Set(approvals.pending().map(({ sessionKey }) => sessionKey))
    const idle = stored.idleSince(now - HIDE_AFTER_MS).filter(({ key }) => {
      const session = loaded(key)
      // An unloaded conversation has no session to ask, so only a pending approval or busy threads
      // keep it out.
      return !asking.has(key) && !threadsBusy?.(key) && !(session && inUse(session))
    })
    const logHidden = ({ key, updatedAt }: { key: string; updatedAt: number }) =>
      log('session.autohide', key, { idleMs: now - updatedAt })

    const loadedOnes = idle.filter(({ key }) => loaded(key))
    for (const one of loadedOnes) {
      loaded(one.key)?.setArchived(true)
      logHidden(one)
    }
    const unloaded = idle.filter(({ key }) => !loaded(key))
    // The events follow the transaction, so if it throws, none is sent for these conversations.
    db.transaction(() => {
      for (const one of unloaded) {
        stored.archive(one.key, now)
        logHidden(one)
      }
    })()
    for (const session of views(unloaded.map(({ key }) => key))) emit({ type: 'session.changed', session })
    return [...loadedOnes, ...unloaded].map(({ key }) => key)
  }
}

/**
 * An idle phase alone is not enough: a held session or one that still has a child counts as used.
 */
const inUse = (session: Session): boolean => session.phase !== 'idle' || session.held > 0 || session.hasChild
