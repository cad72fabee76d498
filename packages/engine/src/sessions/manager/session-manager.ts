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
import { guarded } from '../guarded'
import { startHandoffAfterRestart, startHandoffTurn } from '../handoff/first-turn'
import { HANDOFF_TUNING } from '../handoff/handoff-deps'
import { acceptHandoff } from '../handoff/next-conversation'
import { failInterruptedHandoff } from '../handoff/note-turn'
import { accountFreed } from '../limits/limit-wait'
import { Session } from '../session'
import type { SessionDeps } from '../session-deps'
import { startOver } from '../start-over'
import { sessionTables } from '../tables'
import { SESSION_TEXTS } from '../texts'
import { restoreHeld, resumeAfterRestart, storeWorkForRestart } from '../turns/after-restart'
import { endLateCall, makeLateCall } from '../turns/late-calls'
import { continueForPerson } from '../turns/person-first'
import { threadsOf, threadTitle } from '../views/threads'
import { ChildSlots } from './child-slots'
import { reportFullDisk } from './disk-full-notes'
import { HideSweep } from './hide-sweep'
import { LoadedSessions } from './loaded-sessions'
import { SessionLists } from './session-lists'
import type { SessionManagerDeps } from './session-manager-deps'
import { storedSessions } from './stored-sessions'

/** Sub-agents and workflows that started longer ago than this are not resumed after a restart. */
const RESUME_BACKGROUND_MS = 12 * 60 * 60_000

/** Owns all conversations. Each is loaded on first access and then stays. */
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
      onIdle: () => this.slots.onSlotFreed(),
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
          startHandoffTurn(this.showStored(key))
          // Other services may now send messages. These must follow the note, and could not be rolled back with the
          // transaction that opened the conversation.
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
      loaded: (key) => this.loaded.peek(key),
      views: (keys) => this.lists.views(keys),
    })
    reportFullDisk(deps.writes, () => this.sessions, deps.log)
    this.zun = this.loaded.add(new Session(sessionKeyOf('zun', deps.pcId), 'zun', deps.zunDir, sessionDeps))
  }

  /** The loaded conversations, without those of checks. */
  get sessions(): Session[] {
    return this.loaded.all
  }

  get liveChildren(): number {
    return this.slots.liveChildren
  }

  hasTurn(key: string): boolean {
    return this.loaded.peek(key)?.busy === true
  }

  /** The folders of all conversations that are loaded or not archived. */
  foldersInUse(): string[] {
    return [...new Set([...this.stored.folders(), ...this.sessions.map(({ cwd }) => cwd)])]
  }

  /** The number of busy conversations. */
  working(): number {
    return this.sessions.filter((session) => session.phase !== 'idle').length
  }

  get(key: string): Session | undefined {
    return this.loaded.get(key)
  }

  /** Like `get`, but throws if the conversation does not exist. */
  existing(key: string): Session {
    const session = this.get(key)
    if (!session) throw new Error(SESSION_TEXTS.notFound)
    return session
  }

  create(projectId: string, { provider = 'claude' }: { provider?: ProviderId } = {}): Session {
    return this.showStored(this.createStored(projectId, provider))
  }

  room(roomId: string, folder?: string | null): Session {
    return this.loaded.room(roomId, folder)
  }

  /** Creates a conversation in which a check asks one question. Only the check gets its events. */
  check(cwd: string, emit: Emit): Session {
    return this.loaded.createCheckSession(cwd, emit)
  }

  /** The threads that work for this conversation. */
  threads(key: string): ThreadView[] {
    return threadsOf(this.existing(key), (thread) => this.loaded.peek(thread))
  }

  /** Sends the current views to the pages, without loading the conversations. */
  refreshViews(keys: string[]): void {
    for (const session of this.lists.views(keys)) this.deps.emit({ type: 'session.changed', session })
  }

  /** How notices name the conversation: by its title, its project and its title as a thread. */
  placeOf(key: string): { title: string | null; projectId: string | null; thread: string | null } {
    const session = this.get(key)
    if (!session) return { title: null, projectId: null, thread: null }
    return { title: session.title, projectId: session.projectId, thread: threadTitle(session) }
  }

  lastActiveAt(projectId: string): number | null {
    return this.stored.lastActiveAt(projectId)
  }

  /** The logins of all conversations that are busy or have an agent. */
  accountsInUse(): Set<string> {
    const used = this.loaded.withChecks.filter((session) => session.busy || session.hasChild)
    return new Set(used.flatMap(({ accountId }) => accountId ?? []))
  }

  /** Resumes conversations that wait for a login, after this one became usable early, was added or was removed. */
  accountFreed(accountId: string): void {
    for (const session of this.sessions) accountFreed(session, accountId)
  }

  /** Removes a project conversation with all its messages. */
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
      // Read again after each round, since another window may have opened a conversation meanwhile.
      for (let keys = left(); keys.length > 0; keys = left()) {
        for (const key of keys) {
          await this.remove(key)
          await laterTask() // Otherwise hundreds of conversations would block the engine for seconds.
        }
        for (const key of keys) tried.add(key)
      }
    } catch (error) {
      this.deps.projectKept?.(projectId)
      throw error
    }
  }

  /** Moves the project's conversations to its new folder. A running agent is replaced with the next message. */
  projectMoved(projectId: string): void {
    const cwd = this.deps.projectDir(projectId)
    if (cwd === undefined) return
    this.stored.moveProject(projectId, cwd)
    for (const session of this.sessions) if (session.projectId === projectId) session.moveTo(cwd)
  }

  /** Empties the assistant's conversation; its history stays stored under another key. False while it is busy. */
  async startOver(): Promise<boolean> {
    const done = await startOver(this.zun, `zun-old:${randomUUID()}`)
    if (done) this.deps.startedOver?.(this.zun.key)
    return done
  }

  /** Resumes what the last end of the application cut off; with `watchedOnly`, only work that the person watched. */
  start({ watchedOnly = false } = {}): void {
    this.hiding.start()
    const now = this.deps.clock.now()
    const since = now - RESUME_BACKGROUND_MS
    this.tryCleanUp(() => this.stored.endHandoffTurns(now))
    for (const session of this.present(this.stored.interruptedHandoffs())) failInterruptedHandoff(session)
    for (const session of this.present(this.stored.cutShort(since))) {
      resumeAfterRestart(session, since, watchedOnly)
    }
    for (const session of this.present(this.stored.owedStarts())) startHandoffAfterRestart(session)
    for (const key of this.stored.withHeldMessages()) {
      const session = this.get(key)
      if (session) restoreHeld(session, watchedOnly)
      else this.tryCleanUp(() => this.stored.dropHeld(key))
    }
    const { approvals } = this.deps
    for (const id of approvals.late.ids) this.makeLateCall(approvals.get(id))
  }

  /** Yields the conversations that still exist. Each is loaded only when the loop reaches it. */
  private *present(keys: string[]): Generator<Session> {
    for (const key of keys) {
      const session = this.get(key)
      if (session) yield session
    }
  }

  /** Repeats a tool call that the person has approved after its agent stopped waiting. */
  makeLateCall(approval: Approval | null): void {
    if (approval?.status !== 'approved' && approval?.status !== 'edited') return
    const session = this.get(approval.sessionKey)
    if (session) makeLateCall(session, approval, this.deps.approvals)
  }

  /** To be called when an agent has begun to wait for an answer of the person. */
  cardShown(): void {
    guarded(this.zun, 'card-shown', () => continueForPerson(this.zun))
  }

  /** Runs a clean-up. If it fails, as on a full disk, the next start repeats it. */
  private tryCleanUp(write: () => void): void {
    try {
      write()
    } catch (error) {
      this.deps.log('session.error', null, { event: 'start', error: String(error) })
    }
  }

  /**
   * From now on, an agent that fails or exits counts as cut off by the end of the application, so the next start
   * resumes its work.
   */
  expectEnd(): void {
    this.ending = true
  }

  /** Ends every child. Messages that wait for a turn stay stored for the next start. */
  async stop(): Promise<void> {
    this.slots.stop()
    this.hiding.stop()
    for (const session of this.sessions) storeWorkForRestart(session)
    const ends = await Promise.allSettled(this.loaded.withChecks.map((session) => session.close()))
    // Removals must finish, or the conversations would come back at the next start. Removing a project starts the next
    // removal while this waits.
    while (this.removals.size > 0) await Promise.allSettled(this.removals).then(() => laterTask())
    await this.restoring
    for (const end of ends) if (end.status === 'rejected') throw end.reason
  }

  /** Archives the conversations that nobody uses, and returns their keys. */
  hideIdle(): string[] {
    return this.hiding.run()
  }

  private createStored(projectId: string, provider: ProviderId): string {
    const cwd = this.deps.projectDir(projectId)
    if (cwd === undefined) throw new Error(`unknown project: ${projectId}`)
    const key = sessionKeyOf('project', randomUUID())
    this.stored.add({ key, cwd, projectId, provider, at: this.deps.clock.now() })
    return key
  }

  /** Loads a conversation that has just been stored, and shows it in the pages. */
  private showStored(key: string): Session {
    const session = this.existing(key)
    session.log('session.create', { projectId: session.projectId })
    session.refreshView()
    return session
  }

  private openHandoff(from: Session, note: string): HandoffLink | null {
    if (from.projectId === null) return null
    const { handoffAuto, log } = this.deps
    const next = acceptHandoff(this.createStored(from.projectId, 'claude'), from, note, handoffAuto())
    log('handoff.open', next.key, { from: from.key })
    return next
  }

  /**
   * Sets the account that the Claude program displays back to the person's own. Waits for earlier calls, since each
   * rewrites that program's configuration file.
   */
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
    // Not awaited, so that an agent that does not respond cannot prevent the removal.
    session.interrupt(false, true).catch(() => {})
    await session.close()
    if (!this.loaded.drop(key)) return // another call has removed it meanwhile
    for (const approval of approvals.closePending(key, 'interrupted')) {
      emit({ type: 'approval.decided', approval })
    }
    // `atomicallyNow` first stores the deferred writes, which could otherwise add rows of this conversation again.
    this.removeAttachments(
      key,
      writes.atomicallyNow(() => this.stored.remove(key)),
    )
    log('session.remove', key, {})
    emit({ type: 'session.removed', key })
  }

  /** A file that cannot be deleted, for example because another program has it open, does not undo the removal. */
  private removeAttachments(key: string, ids: string[]): void {
    try {
      this.deps.attachments.remove(ids)
    } catch (error) {
      this.deps.log('attachments.remove-failed', key, { error: String(error) })
    }
  }
}
