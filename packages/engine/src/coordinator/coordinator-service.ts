import type { EndedTurnStatus, MessageMeta, ThreadState } from '@pelmoria/contract'
import { followsOthers, isWatched, lateCallApprovalId, stricter, type TurnOrigin } from '../approvals'
import type { Core } from '../core'
import { folderExists, type ProjectStore } from '../projects'
import { type Conversation, SESSION_TEXTS, type SessionManager, type TurnEnd, threadTag } from '../sessions'
import { type ToolResult, toolError, toolTexts } from '../tool-servers'
import { PM_COPY, PM_NOTE } from './pm/texts'
import { taggedNow, targetOf } from './target-project'
import { checkText, cleanTitle } from './task-text'
import { COORDINATOR_COPY as COPY } from './texts'
import { type ThreadRow, type ThreadStore, threadStore } from './thread-store'

interface CoordinatorDeps extends Pick<Core, 'db' | 'writes' | 'clock' | 'log'> {
  sessions: Pick<SessionManager, 'get' | 'create' | 'threads' | 'sessions' | 'refreshViews'>
  projects: Pick<ProjectStore, 'list'>
  /** Whether the conversation is a project manager. Memos about its threads' reports then have another text. */
  isSeat(key: string): boolean
}

type Coordinator = Conversation & { projectId: string }

const THREAD_TAG = /^thread:([\w-]{1,40})$/
const SETTLED: readonly ThreadState[] = ['done', 'failed', 'removed']
/**
 * How many finished threads the list shows. A project manager has hundreds after some months, and reads the list each
 * time it is woken.
 */
const SETTLED_LISTED = 50

/** Lets a project conversation delegate work to other conversations, its threads, and wakes it with their reports. */
export class CoordinatorService {
  private readonly store: ThreadStore
  /** The message id of each coordinator's latest memo. */
  private readonly lastMemoIds = new Map<string, string>()
  /** Projects whose removal has begun. */
  private readonly removing = new Set<string>()

  constructor(private readonly deps: CoordinatorDeps) {
    this.store = threadStore(deps)
  }

  isCoordinator(conversation: Conversation): conversation is Coordinator {
    return conversation.projectId !== null && conversation.mayCoordinate
  }

  coordinatorOf(key: string): Coordinator | undefined {
    const conversation = this.deps.sessions.get(key)
    return conversation && this.isCoordinator(conversation) ? conversation : undefined
  }

  /** Whether one of the conversation's threads is working or about to. A thread that is not loaded counts as idle. */
  busy(key: string): boolean {
    const live = this.store.of(key).filter(({ removedAt }) => removedAt === null)
    return live.some(({ id }) => this.deps.sessions.sessions.some((one) => one.hasTag(threadTag(id))))
  }

  start(key: string, input: { title: string; task: string; project?: string | null }): ToolResult {
    const { sessions, projects, log } = this.deps
    const coordinator = this.coordinatorOf(key)
    if (!coordinator) return toolError(COPY.off)
    const target = targetOf(coordinator, input.project, projects.list())
    if ('refusal' in target) return toolError(target.refusal)
    if (this.removing.has(target.id) || this.removing.has(coordinator.projectId))
      return toolError(COPY.removing)
    const title = cleanTitle(input.title)
    const problem = title === '' ? COPY.noTitle : checkText(input.task)
    if (problem !== null) return toolError(problem)

    const conversation = sessions.create(target.id)
    conversation.rename(title)
    if (coordinator.betaOn) conversation.setBeta(true)
    const thread = this.store.add(
      { coordinator: key, key: conversation.key, projectId: target.id, title },
      stricter('coordinated', coordinator.origin),
    )
    const ids = { thread: thread.id, session: thread.key }
    log('coordinator.thread-start', key, { ...ids, project: target.name && target.id })
    if (coordinator.betaOn) {
      const { providerId: provider, providerModel: model } = conversation
      log('route.decision', key, { ...ids, provider, model, reason: 'default' })
    }
    this.sendTask(coordinator, thread, conversation, input.task)
    coordinator.post('system', COPY.started(title), threadMeta(thread, 'working'))
    const state = this.stateOf(thread)
    return toolTexts({ thread: thread.id, session_key: thread.key, state, project: target.name })
  }

  send(key: string, { thread: id, text }: { thread: string; text: string }): ToolResult {
    const { sessions, projects, log } = this.deps
    const coordinator = this.coordinatorOf(key)
    if (!coordinator) return toolError(COPY.off)
    const thread = this.store.get(id)
    if (thread?.coordinator !== key || thread.removedAt !== null || thread.key === key) {
      return toolError(COPY.noThread(id))
    }
    const conversation = sessions.get(thread.key)
    if (!conversation) return toolError(COPY.gone)
    const { projectId } = thread
    if (conversation.kind !== 'project' || conversation.projectId !== projectId)
      return toolError(COPY.noThread(id))
    const problem = checkText(text)
    if (problem !== null) return toolError(problem)
    if (projectId !== coordinator.projectId && !taggedNow(coordinator, projectId)) {
      return toolError(
        COPY.notTaggedSend(projects.list().find(({ id }) => id === projectId)?.name ?? projectId),
      )
    }
    this.sendTask(coordinator, thread, conversation, text)
    log('coordinator.thread-send', key, { thread: id })
    return toolTexts({ thread: id, state: this.stateOf(thread) })
  }

  list(key: string): ToolResult {
    if (!this.coordinatorOf(key)) return toolError(COPY.off)
    const threads = this.deps.sessions
      .threads(key)
      .map(({ id, title, state, asking, brief, lastReportAt }) => ({
        thread: id,
        title,
        state,
        asking,
        brief: brief && { done: brief.done, next: brief.next },
        last_report_at: lastReportAt,
        unread_reports: this.store.unreadCount(id),
      }))
    const settled = threads.filter(({ state, unread_reports }) => SETTLED.includes(state) && !unread_reports)
    const omitted = new Set(settled.slice(0, -SETTLED_LISTED))
    return toolTexts(COPY.listFrom, {
      threads: threads.filter((thread) => !omitted.has(thread)),
      ...(omitted.size > 0 && { older_settled: omitted.size }),
    })
  }

  report(key: string, { thread: id }: { thread: string }): ToolResult {
    const coordinator = this.coordinatorOf(key)
    if (!coordinator) return toolError(COPY.off)
    const thread = this.store.get(id)
    if (thread?.coordinator !== key) return toolError(COPY.noThread(id))
    const report = this.store.latestReport(id)
    if (!report) return toolError(COPY.noReport)
    const { title } = thread
    const { status, answer, endedAt } = report
    const earlier = this.store.unreadAnswers(id).slice(1)
    // The thread may have read untrusted text, and its report passes that on to the coordinator.
    const origins = this.store.unread(key).flatMap((row) => (row.id === id ? row.origin : []))
    if ([report.origin, ...origins].some(followsOthers)) coordinator.makeOriginStricter('exposed')
    this.store.markRead(id)
    const state = this.stateOf(thread)
    const facts = { thread: id, title, status, ended_at: endedAt, state, earlier_unread: earlier.length }
    // Earlier unread reports are marked as read too, so their answers must be part of this result.
    const others = earlier.flatMap((one) => one ?? [])
    return toolTexts(facts, COPY.from(title), answer ?? COPY.noAnswer, ...others)
  }

  turnEnded(conversation: Conversation, end: TurnEnd): void {
    const { key } = conversation
    // A tool call that the person allowed late starts a turn of its own. It counts as the thread's work, unless it came
    // from the person's own message in the thread.
    const isLateCall = lateCallApprovalId(end.tag) !== null && !isWatched(end.network)
    const id = end.tag?.match(THREAD_TAG)?.[1]
    const thread = isLateCall ? this.store.ofConversation(key) : id && this.store.get(id)
    if (!thread || thread.key !== key || thread.removedAt !== null || thread.coordinator === null) return
    this.addReport(thread, end)
    conversation.refreshView()
    this.notifyCoordinator(thread, end.status, threadMeta(thread, this.stateOf(thread)))
  }

  /** Sends one memo about the unread reports. For a project manager it also lists the events with these keys. */
  wake(coordinator: Conversation, eventKeys?: readonly string[]): void {
    const { key, cwd } = coordinator
    const rows = this.store.unread(key)
    // A turn would fail in a folder that no longer exists. The reports stay unread for a later wake.
    if ((rows.length === 0 && !eventKeys) || !folderExists(cwd)) return
    const minimumOrigin: TurnOrigin = eventKeys ? 'pm' : 'coordinated'
    const strictestOrigin = rows.map(({ origin }) => origin).reduce(stricter, minimumOrigin)
    const lastMemo = this.lastMemoIds.get(key)
    if (lastMemo !== undefined && coordinator.isHeld(lastMemo)) {
      coordinator.raiseHeld(lastMemo, strictestOrigin)
      return
    }

    const threads = [...new Map(rows.map((row) => [row.id, row])).values()]
    const asPm = eventKeys !== undefined || this.deps.isSeat(key)
    const memo = coordinator.send(asPm ? PM_COPY.wake(eventKeys ?? [], threads) : COPY.wake(threads), {
      meta: { kind: 'thread' },
      sticky: true,
      network: strictestOrigin,
      aiNote: asPm ? PM_NOTE : '',
    })
    this.lastMemoIds.set(key, memo)
    const held = coordinator.isHeld(memo)
    this.deps.log('coordinator.wake', key, { reports: rows.length, held, pm: eventKeys?.length })
  }

  /**
   * Moves all threads to another coordinator. If a memo about their reports is still queued in the old one, drops it
   * and returns true.
   */
  moveSeat(from: string, to: string): boolean {
    const threads = this.store.of(from)
    this.store.move(from, to)
    const dropped = this.dropWake(from)
    this.deps.log('coordinator.seat-moved', to, { from, dropped })
    this.refreshViews(threads)
    return dropped
  }

  /** Drops the coordinator's latest memo about new reports if it is still queued. Returns whether it was. */
  dropWake(key: string): boolean {
    const memo = this.lastMemoIds.get(key)
    this.lastMemoIds.delete(key)
    return memo !== undefined && this.deps.sessions.get(key)?.dropHeld(memo) === true
  }

  /** Stores reports for work that the end of the application interrupted. Must run before those turns are resumed. */
  beforeResume(): void {
    for (const report of this.store.unreported()) this.store.addReport(report)
  }

  /** Wakes the coordinators with unread reports, after the conversations have resumed their interrupted turns. */
  afterResume(): void {
    for (const key of this.store.coordinatorsWithUnread()) {
      const coordinator = this.coordinatorOf(key)
      try {
        if (coordinator) this.wake(coordinator)
      } catch (error) {
        // A full disk must not keep the engine from starting; the reports stay unread.
        this.deps.log('coordinator.wake-failed', key, { error: String(error) })
      }
    }
  }

  /** Marks all reports as read, so that they wake nobody. */
  dropReports(): void {
    for (const key of this.store.coordinatorsWithUnread()) {
      for (const { id } of this.store.unread(key)) this.store.markRead(id)
    }
  }

  sessionRemoving(key: string): void {
    const orphans = this.store.of(key)
    const workingThread = this.findWorkingThread(key)
    if (workingThread)
      this.addReport(workingThread, {
        turnId: workingThread.id,
        status: 'interrupted',
        answer: null,
        network: 'coordinated',
      })
    this.store.removeConversation(key)
    this.lastMemoIds.delete(key)
    this.refreshViews(orphans)
    // The notice gets no link to the thread, since its conversation is being removed.
    if (workingThread) this.notifyCoordinator(workingThread, 'interrupted', { kind: 'thread' })
  }

  projectRemoving(projectId: string): void {
    this.removing.add(projectId)
    this.store.removeProject(projectId)
  }

  /** Called when the removal of a project has failed. */
  projectKept(projectId: string): void {
    this.removing.delete(projectId)
  }

  /** Sends a task into the conversation of a thread. */
  private sendTask(coordinator: Coordinator, { id }: ThreadRow, thread: Conversation, task: string): void {
    const { key, projectId, origin } = coordinator
    const title = cleanTitle(coordinator.title) || SESSION_TEXTS.coordinator
    thread.send(task, {
      meta: { kind: 'thread', thread: { key, title, projectId } },
      tag: threadTag(id),
      network: stricter('coordinated', origin),
      aiNote: COPY.threadNote(title),
    })
  }

  private addReport(thread: ThreadRow, end: Omit<TurnEnd, 'tag'>): void {
    const { turnId, status, answer, failure, network } = end
    this.store.addReport({
      thread: thread.id,
      turnId,
      status,
      answer: answer ?? failure ?? null,
      origin: network,
    })
    this.deps.log('coordinator.report', thread.coordinator, { thread: thread.id, status })
  }

  private notifyCoordinator(thread: ThreadRow, status: EndedTurnStatus, meta: MessageMeta): void {
    const coordinator = thread.coordinator === null ? undefined : this.coordinatorOf(thread.coordinator)
    if (!coordinator) return
    coordinator.post('system', COPY.ended(thread.title, status), meta)
    this.wake(coordinator)
  }

  /**
   * The conversation's thread if it has work left: a running or waiting task, background work, or a scheduled wake-up.
   */
  private findWorkingThread(key: string): ThreadRow | undefined {
    const thread = this.store.ofConversation(key)
    if (!thread || thread.removedAt !== null || thread.coordinator === null) return undefined
    const conversation = this.deps.sessions.get(key)
    return conversation?.hasTag(threadTag(thread.id)) || conversation?.workingAlone ? thread : undefined
  }

  private stateOf({ key, removedAt }: ThreadRow): ThreadState {
    if (removedAt !== null) return 'removed'
    return this.deps.sessions.get(key)?.view().threadOf?.state ?? 'failed'
  }

  /** Refreshes the views of these threads, since they name the coordinator. */
  private refreshViews(threads: readonly ThreadRow[]): void {
    this.deps.sessions.refreshViews(threads.map(({ key }) => key))
  }
}

const threadMeta = ({ key, title, projectId }: ThreadRow, state: ThreadState): MessageMeta => ({
  kind: 'thread',
  thread: { key, title, state, projectId },
})
