import { randomUUID } from 'node:crypto'
import type { ProviderId, SessionView } from '@pelmoria/contract'
import type { MemoryReading } from '../agents'
import type { ApprovalStore } from '../approvals'
import type { Db, Timer } from '../core'
import { ChildSlots } from './child-slots'
import { Session } from './session'
import type { SessionDeps } from './session-deps'
import { storedSessions } from './stored-sessions'
import { sessionTables } from './tables'

const HOUR_MS = 60 * 60_000
const HIDE_AFTER_MS = 72 * HOUR_MS
const HIDE_SWEEP_MS = HOUR_MS
/** Agents that began earlier than this before the start are not taken up again. */
const RESUME_BACKGROUND_MS = 12 * HOUR_MS

export interface SessionManagerDeps
  extends Omit<SessionDeps, 'tables' | 'onChildCount' | 'mayStart' | 'onIdle'> {
  db: Db
  approvals: ApprovalStore
  pcId: string
  /** The folder of the built-in assistant. */
  zunDir: string
  projectDir(projectId: string): string | undefined
  /** Whether conversations that nobody uses are archived. */
  autoHide(): boolean
  memory(): MemoryReading
  /** A conversation whose threads are at work is not archived. */
  threadsBusy?(key: string): boolean
  /** Releases what other services hold for a conversation that goes. */
  forgetConversation?(key: string): void
}

/** Owns the conversations: each is loaded when it is first asked for and then stays. */
export class SessionManager {
  /** The conversation with the built-in assistant. */
  readonly zun: Session
  private readonly loaded = new Map<string, Session>()
  private readonly stored
  private readonly slots: ChildSlots
  private readonly sessionDeps: SessionDeps
  private hideTimer: Timer | null = null
  /**
   * The conversations whose latest turn had failed. It stays true of those that are not loaded, and finding it
   * out for each one by itself would read all turns every time.
   */
  private failed: Set<string> | undefined

  constructor(private readonly deps: SessionManagerDeps) {
    this.stored = storedSessions(deps.db)
    this.slots = new ChildSlots({
      clock: deps.clock,
      sessions: () => this.loaded.values(),
      memory: deps.memory,
      coordinated: this.stored.coordinated,
    })
    this.sessionDeps = {
      ...deps,
      tables: sessionTables(deps.db),
      onChildCount: (delta) => this.slots.onChildCount(delta),
      mayStart: (session) => this.slots.mayStart(session),
      onIdle: () => this.slots.wakeWaiting(),
    }
    this.zun = new Session(`zun:${deps.pcId}`, 'zun', deps.zunDir, this.sessionDeps)
    this.loaded.set(this.zun.key, this.zun)
  }

  /** Every loaded conversation. */
  get sessions(): Session[] {
    return [...this.loaded.values()]
  }

  get liveChildren(): number {
    return this.slots.liveChildren
  }

  /** How many conversations are at work. */
  working(): number {
    return this.sessions.filter((session) => session.phase !== 'idle').length
  }

  get(key: string): Session | undefined {
    const loaded = this.loaded.get(key)
    if (loaded) return loaded
    const session = this.read(key)
    if (session) this.loaded.set(key, session)
    return session
  }

  create(projectId: string, { provider = 'claude' }: { provider?: ProviderId } = {}): Session {
    const cwd = this.deps.projectDir(projectId)
    if (cwd === undefined) throw new Error(`unknown project: ${projectId}`)
    const key = `project:${randomUUID()}`
    this.stored.add({ key, cwd, projectId, provider, at: this.deps.clock.now() })
    const session = new Session(key, 'project', cwd, this.sessionDeps)
    this.loaded.set(key, session)
    session.log('session.create', { projectId })
    session.refreshView()
    return session
  }

  /** The conversations of a project, the latest used first. */
  list(projectId: string): SessionView[] {
    return this.views(this.stored.ofProject(projectId))
  }

  lastActiveAt(projectId: string): number | null {
    return this.stored.lastActiveAt(projectId)
  }

  /** Removes a project conversation with everything that was said in it. */
  async remove(key: string): Promise<void> {
    const session = this.get(key)
    if (session?.kind === 'project') await this.removeSession(session)
    this.deps.forgetConversation?.(key)
  }

  async removeProject(projectId: string): Promise<void> {
    for (const key of this.stored.ofProject(projectId)) await this.remove(key)
  }

  /** Gives the assistant an empty conversation; the old one stays stored. False while it is busy. */
  startOver(): Promise<boolean> {
    return this.zun.startOver(`zun-old:${randomUUID()}`)
  }

  /** Takes up what the end of the application cut short. */
  start(): void {
    this.hideIdle()
    this.scheduleHide()
    const since = this.deps.clock.now() - RESUME_BACKGROUND_MS
    for (const key of this.stored.cutShort(since)) this.get(key)?.resumeAfterRestart(since)
    for (const key of this.stored.holding()) {
      const session = this.get(key)
      if (session) session.restoreHeld()
      else this.stored.dropHeld(key)
    }
  }

  /** Ends every child; what waits for a turn stays stored for the next start. */
  async stop(): Promise<void> {
    this.slots.stop()
    if (this.hideTimer) this.deps.clock.clearTimeout(this.hideTimer)
    this.hideTimer = null
    const ends = await Promise.allSettled(this.sessions.map((session) => session.close()))
    for (const end of ends) if (end.status === 'rejected') throw end.reason
  }

  /** Archives the project conversations that nobody has used for three days, and tells which. */
  hideIdle(): string[] {
    const { approvals, autoHide, clock, emit, log, threadsBusy } = this.deps
    if (!autoHide()) return []
    const now = clock.now()
    const asking = new Set(approvals.pending().map(({ sessionKey }) => sessionKey))
    const idle = this.stored.idleSince(now - HIDE_AFTER_MS).filter(({ key }) => {
      const session = this.loaded.get(key)
      return !asking.has(key) && !threadsBusy?.(key) && !(session && inUse(session))
    })
    const hidden = ({ key, updatedAt }: { key: string; updatedAt: number }) =>
      log('session.autohide', key, { idleMs: now - updatedAt })

    const loaded = idle.filter(({ key }) => this.loaded.has(key))
    for (const one of loaded) {
      this.loaded.get(one.key)?.setArchived(true)
      hidden(one)
    }
    const unloaded = idle.filter(({ key }) => !this.loaded.has(key))
    this.deps.db.transaction(() => {
      for (const one of unloaded) {
        this.stored.archive(one.key, now)
        hidden(one)
      }
    })()
    for (const session of this.views(unloaded.map(({ key }) => key))) {
      emit({ type: 'session.changed', session })
    }
    return [...loaded, ...unloaded].map(({ key }) => key)
  }

  private scheduleHide(): void {
    this.hideTimer = this.deps.clock.setTimeout(() => {
      this.hideIdle()
      this.scheduleHide()
    }, HIDE_SWEEP_MS)
    this.hideTimer.unref?.()
  }

  /** Reads a project conversation, which works in the folder that its project has now. */
  private read(key: string): Session | undefined {
    const place = this.stored.place(key)
    if (place?.kind !== 'project' || place.projectId === null) return undefined
    const cwd = this.deps.projectDir(place.projectId)
    return cwd === undefined ? undefined : new Session(key, 'project', cwd, this.sessionDeps)
  }

  private views(keys: string[]): SessionView[] {
    return keys.flatMap((key) => {
      const loaded = this.loaded.get(key)
      if (loaded) return loaded.view()
      const session = this.read(key)
      if (!session) return []
      this.failed ??= this.stored.lastTurnFailed()
      session.latestTurnFailed = this.failed.has(key)
      // Left out is what only a loaded conversation knows.
      const { asking, background, contextTokens, ...view } = session.view()
      return view
    })
  }

  private async removeSession(session: Session): Promise<void> {
    const { key } = session
    const { approvals, emit, log } = this.deps
    // Not awaited: an agent that no longer answers must not keep the conversation.
    session.interrupt(false, true).catch(() => {})
    await session.close()
    if (!this.loaded.delete(key)) return // removed meanwhile by another call
    for (const approval of approvals.closePending(key, 'interrupted')) {
      emit({ type: 'approval.decided', approval })
    }
    this.stored.remove(key)
    log('session.remove', key, {})
    emit({ type: 'session.removed', key })
  }
}

const inUse = (session: Session): boolean => session.phase !== 'idle' || session.held > 0 || session.hasChild
