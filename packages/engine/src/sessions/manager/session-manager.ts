import { randomUUID } from 'node:crypto'
import { setImmediate as laterTask } from 'node:timers/promises'
import {
  type Approval,
  type HandoffLink,
  type ProviderId,
  sessionKeyOf,
  type ThreadView,
} from '@pelmoria/contract'
import type { Emit } from '../../core'
import { HANDOFF_TUNING } from '../handoff/handoff-deps'
import { acceptHandoff } from '../handoff/next-conversation'
import { Session } from '../session'
import type { SessionDeps } from '../session-deps'
import { sessionTables } from '../tables'
import { SESSION_TEXTS } from '../texts'
import { endLateCall, makeLateCall } from '../turns/late-calls'
import { threadsOf, threadTitle } from '../views/threads'
import { ChildSlots } from './child-slots'
import { noteFullDisk } from './disk-full-notes'
import { HideSweep } from './hide-sweep'
import { LoadedSessions } from './loaded-sessions'
import { SessionLists } from './session-lists'
import type { SessionManagerDeps } from './session-manager-deps'
import { storedSessions } from './stored-sessions'

/** Agents that began earlier than this before the start are not taken up again. */
const RESUME_BACKGROUND_MS = 12 * 60 * 60_000

/** Owns the conversations: each is loaded when it is first asked for and then stays. */
export class SessionManager {
  /** The conversation with the built-in assistant. */
  readonly zun: Session
  readonly lists: SessionLists
  private readonly loaded: LoadedSessions
  private readonly stored
  private readonly slots: ChildSlots
  private readonly hiding: HideSweep
  private readonly removals = new Set<Promise<void>>()
  private restoring: Promise<void> = Promise.resolve()
  private ending = false

  constructor(private readonly deps: SessionManagerDeps) {
    this.stored = storedSessions(deps.db)
    this.slots = new ChildSlots({
      clock: deps.clock,
      sessions: () => this.loaded.withChecks,
      memory: deps.memory,
      coordinated: this.stored.coordinated,
      allEnded: () => this.restoreDisplay(),
    })
    const sessionDeps: SessionDeps = {
      ...deps,
      tables: sessionTables(deps.writes),
      onChildCount: (delta) => this.slots.onChildCount(delta),
      mayStart: (session) => this.slots.mayStart(session),
      ending: () => this.ending,
      onIdle: () => this.slots.freed(),
      turnEnded: (conversation, end) => {
        endLateCall(end.tag, deps.approvals)
        deps.turnEnded?.(conversation, end)
      },
      isThread: this.stored.coordinated,
      handoff: {
        auto: deps.handoffAuto,
        threadsBusy: (key) => deps.threadsBusy?.(key) === true,
        open: (from, note) => this.openHandoff(this.existing(from), note),
        begin: (from, key) => {
          this.show(key).startHandoffTurn()
          // Only now: what the others send must follow the note, and cannot be rolled back with the opening.
          deps.handedOver?.(from, key)
        },
        recordScript: () => deps.handoffScript?.() ?? null,
        tuning: { ...HANDOFF_TUNING, ...deps.handoffTuning },
      },
    }
    this.loaded = new LoadedSessions({ ...deps, stored: this.stored, sessionDeps })
    this.lists = new SessionLists(this.stored, this.loaded)
    this.hiding = new HideSweep({
      ...deps,
      stored: this.stored,
      loaded: (key) => this.loaded.present(key),
      views: (keys) => this.lists.views(keys),
    })
    noteFullDisk(deps.writes, () => this.sessions, deps.log)
    this.zun = this.loaded.keep(new Session(sessionKeyOf('zun', deps.pcId), 'zun', deps.zunDir, sessionDeps))
  }

  /** Every loaded conversation. */
  get sessions(): Session[] {
    return this.loaded.all
  }

  get liveChildren(): number {
    return this.slots.liveChildren
  }

  hasTurn(key: string): boolean {
    return this.loaded.present(key)?.busy === true
  }

  /** The folders of all conversations that are not archived. */
  foldersInUse(): string[] {
    return [...new Set([...this.stored.folders(), ...this.sessions.map(({ cwd }) => cwd)])]
  }

  /** How many conversations are at work. */
  working(): number {
    return this.sessions.filter((session) => session.phase !== 'idle').length
  }

  get(key: string): Session | undefined {
    return this.loaded.get(key)
  }

  /** As `get`, for a conversation that has to be there. */
  existing(key: string): Session {
    const session = this.get(key)
    if (!session) throw new Error(SESSION_TEXTS.notFound)
    return session
  }

  create(projectId: string, { provider = 'claude' }: { provider?: ProviderId } = {}): Session {
    return this.show(this.store(projectId, provider))
  }

  room(roomId: string, folder?: string | null): Session {
    return this.loaded.room(roomId, folder)
  }

  check(cwd: string, emit: Emit): Session {
    return this.loaded.check(cwd, emit)
  }

  /** The conversations that work for this one. */
  threads(key: string): ThreadView[] {
    return threadsOf(this.existing(key), (thread) => this.loaded.present(thread))
  }

  /** Sends the current views to the pages, without loading the conversations. */
  refreshViews(keys: string[]): void {
    for (const session of this.lists.views(keys)) this.deps.emit({ type: 'session.changed', session })
  }

  /** What tells the person outside a conversation which one it is. */
  placeOf(key: string): { title: string | null; projectId: string | null; thread: string | null } {
    const session = this.get(key)
    if (!session) return { title: null, projectId: null, thread: null }
    return { title: session.title, projectId: session.projectId, thread: threadTitle(session) }
  }

  lastActiveAt(projectId: string): number | null {
    return this.stored.lastActiveAt(projectId)
  }

  /** The logins of the conversations that are at work or have an agent. */
  accountsInUse(): Set<string> {
    const used = this.loaded.withChecks.filter((session) => session.busy || session.hasChild)
    return new Set(used.flatMap(({ accountId }) => accountId ?? []))
  }

  /** Tells the conversations that a login can be used sooner than was said, is new, or was removed. */
  accountFreed(accountId: string): void {
    for (const session of this.sessions) session.accountFreed(accountId)
  }

  /** Removes a project conversation with everything that was said in it. */
  async remove(key: string): Promise<void> {
    const session = this.get(key)
    if (session?.kind === 'project') {
      const removal = this.removeSession(session).finally(() => this.deps.sessionRemoved?.(key))
      this.removals.add(removal)
      await removal.finally(() => this.removals.delete(removal))
    }
    this.deps.forgetConversation?.(key)
  }

  async removeProject(projectId: string): Promise<void> {
    const tried = new Set<string>()
    const left = () => this.stored.ofProject(projectId).filter((key) => !tried.has(key))
    try {
      this.deps.projectRemoving?.(projectId)
      // Looked up again at the end, since another window may open one meanwhile.
      for (let keys = left(); keys.length > 0; keys = left()) {
        for (const key of keys) {
          await this.remove(key)
          await laterTask() // Hundreds of conversations would hold the engine up for seconds.
        }
        for (const key of keys) tried.add(key)
      }
    } catch (error) {
      this.deps.projectKept?.(projectId)
      throw error
    }
  }

  /** The project's conversations go on in the folder that it has now; agents at work do so with the next message. */
  projectMoved(projectId: string): void {
    const cwd = this.deps.projectDir(projectId)
    if (cwd === undefined) return
    this.stored.moveProject(projectId, cwd)
    for (const session of this.sessions) if (session.projectId === projectId) session.moveTo(cwd)
  }

  /** Gives the assistant an empty conversation; the old one stays stored. False while it is busy. */
  async startOver(): Promise<boolean> {
    const done = await this.zun.startOver(`zun-old:${randomUUID()}`)
    if (done) this.deps.startedOver?.(this.zun.key)
    return done
  }

  /** Takes up what the end of the application cut short. */
  start(): void {
    this.hiding.start()
    const now = this.deps.clock.now()
    const since = now - RESUME_BACKGROUND_MS
    this.clear(() => this.stored.endHandoffTurns(now))
    for (const key of this.stored.cutHandoffs()) this.get(key)?.cutHandoff()
    for (const key of this.stored.cutShort(since)) this.get(key)?.resumeAfterRestart(since)
    for (const key of this.stored.owedStarts()) this.get(key)?.startHandoffAfterRestart()
    for (const key of this.stored.holding()) {
      const session = this.get(key)
      if (session) session.restoreHeld()
      else this.clear(() => this.stored.dropHeld(key))
    }
    const { approvals } = this.deps
    for (const id of approvals.late.ids) this.makeLateCall(approvals.get(id))
  }

  /** The person has answered a card for which its agent no longer waits. */
  makeLateCall(approval: Approval | null): void {
    if (approval?.status !== 'approved' && approval?.status !== 'edited') return
    const session = this.get(approval.sessionKey)
    if (session) makeLateCall(session, approval, this.deps.approvals)
  }

  /** What cannot be cleared, as on a full disk, is left to the next start. */
  private clear(write: () => void): void {
    try {
      write()
    } catch (error) {
      this.deps.log('session.error', null, { event: 'start', error: String(error) })
    }
  }

  /** From now on an agent that fails or ends was cut off by the end of the application, so the next start goes on. */
  expectEnd(): void {
    this.ending = true
  }

  /** Ends every child; what waits for a turn stays stored for the next start. */
  async stop(): Promise<void> {
    this.slots.stop()
    this.hiding.stop()
    for (const session of this.sessions) session.keepOwnWork()
    const ends = await Promise.allSettled(this.loaded.withChecks.map((session) => session.close()))
    // Else a removed conversation would come back. That of a project goes on with the next one meanwhile.
    while (this.removals.size > 0) await Promise.allSettled(this.removals).then(() => laterTask())
    await this.restoring
    for (const end of ends) if (end.status === 'rejected') throw end.reason
  }

  hideIdle(): string[] {
    return this.hiding.run()
  }

  private store(projectId: string, provider: ProviderId): string {
    const cwd = this.deps.projectDir(projectId)
    if (cwd === undefined) throw new Error(`unknown project: ${projectId}`)
    const key = sessionKeyOf('project', randomUUID())
    this.stored.add({ key, cwd, projectId, provider, at: this.deps.clock.now() })
    return key
  }

  /** Loads a conversation that has just been stored, and tells of it. */
  private show(key: string): Session {
    const session = this.existing(key)
    session.log('session.create', { projectId: session.projectId })
    session.refreshView()
    return session
  }

  private openHandoff(from: Session, note: string): HandoffLink | null {
    if (from.projectId === null) return null
    const { handoffAuto, log } = this.deps
    const next = acceptHandoff(this.store(from.projectId, 'claude'), from, note, handoffAuto())
    log('handoff.open', next.key, { from: from.key })
    return next
  }

  /** One after the other, since each rewrites the same file. */
  private restoreDisplay(): void {
    const { restoreDisplay, log } = this.deps
    if (!restoreDisplay) return
    this.restoring = this.restoring.then(restoreDisplay).then(
      (result) => log('display.restore', null, { result }),
      (error) => log('display.restore', null, { result: 'error', error: String(error) }),
    )
  }

  private async removeSession(session: Session): Promise<void> {
    const { key } = session
    const { approvals, emit, log, writes } = this.deps
    this.deps.sessionRemoving?.(key)
    // Not awaited: an agent that no longer answers must not keep the conversation.
    session.interrupt(false, true).catch(() => {})
    await session.close()
    if (!this.loaded.drop(key)) return // removed meanwhile by another call
    for (const approval of approvals.closePending(key, 'interrupted')) {
      emit({ type: 'approval.decided', approval })
    }
    // After the deferred writes, which would else bring rows of it back.
    this.removeAttachments(
      key,
      writes.atomicallyNow(() => this.stored.remove(key)),
    )
    log('session.remove', key, {})
    emit({ type: 'session.removed', key })
  }

  /** The conversation is gone all the same when a file cannot be removed, as when another program holds it. */
  private removeAttachments(key: string, ids: string[]): void {
    try {
      this.deps.attachments.remove(ids)
    } catch (error) {
      this.deps.log('attachments.remove-failed', key, { error: String(error) })
    }
  }
}
