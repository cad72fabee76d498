import type { Approval } from '@pelmoria/contract'
import { COORDINATOR_COPY, fold } from '../coordinator'
import { cut } from '../core'
import type { Conversation, TurnEnd } from '../sessions'
import type { AppPost } from './app-mailboxes'
import type { WorkRequest } from './envelope'
import { OwedReports } from './owed-reports'
import { type ReceivedRow, type ReceivedState, receivedRows } from './received-rows'
import type { RemoteWorkDeps } from './remote-work-deps'
import { REMOTE_COPY } from './texts'

const REMOTE_WORK_TOOL = 'network:remote-work'
const NO_ANSWER = COORDINATOR_COPY.noAnswer
const MAX_REQUEST_AGE_MS = 30 * 60_000

const tagOf = ({ id }: ReceivedRow): string => `remote:${id}`

/** The daemon message that brought a request. */
interface Arrival {
  msgId: string
  /** The sender's peer address. */
  from: string
  /** Whether it comes from one of the person's own computers. */
  own: boolean
  sentAt?: number
}

/**
 * Work that other computers send. Each request is checked, needs the person's approval when a teammate sent it, and
 * then opens a conversation.
 */
export class ReceivedWork {
  readonly reports: OwedReports
  private readonly rows

  constructor(
    private readonly deps: RemoteWorkDeps,
    private readonly post: AppPost,
    private readonly stopSignal: AbortSignal,
  ) {
    this.rows = receivedRows(deps)
    this.reports = new OwedReports(deps, this.rows, post)
  }

  /** Continues unfinished work of the last run. Call it after the conversations have resumed. */
  resume(): void {
    for (const row of this.lostWork()) this.reports.store(row, 'interrupted', NO_ANSWER)
    for (const row of this.rows.asked.all())
      if (row.card && this.deps.approvals.get(row.card)) this.awaitDecision(row, row.card)
  }

  /** Reports work whose conversation was removed, since its turn will not end. */
  conversationRemoved(): void {
    for (const row of this.lostWork()) this.reports.report(row, 'interrupted', NO_ANSWER)
  }

  turnEnded(conversation: Conversation, { tag, status, answer }: TurnEnd): void {
    const id = /^remote:(\d{1,15})$/.exec(tag ?? '')?.[1]
    const row = id === undefined ? undefined : this.rows.byId.get(Number(id))
    if (row?.session_key === conversation.key) this.reports.report(row, status, answer || NO_ANSWER)
  }

  async onRequest(request: WorkRequest, { msgId, from, own, sentAt }: Arrival): Promise<void> {
    const { clock, log } = this.deps
    const { id, title, fromTitle, task } = request
    this.rows.add.run({
      msg_id: msgId,
      request: id,
      from_address: from,
      own: own ? 1 : 0,
      title,
      from_title: fromTitle,
      task,
      created_at: clock.now(),
    })
    const row = this.rows.byMessage.get(msgId)
    if (row?.state !== 'new') return
    const refuse = (why: string) => this.refuse(row, 'new', 'refused', why)
    if (!(await this.post.isApp(from))) return refuse(REMOTE_COPY.notApp)
    if (sentAt === undefined || clock.now() - sentAt > MAX_REQUEST_AGE_MS) return refuse(REMOTE_COPY.expired)

    const projects = this.deps.projects()
    const [project, ...more] = projects.filter(({ name }) => fold(name) === fold(request.project))
    if (!project || more.length > 0) {
      return refuse(REMOTE_COPY.noProject(request.project, own ? projects.map(({ name }) => name) : null))
    }
    this.rows.setProject.run(project.id, row.id)
    log('remote.request', null, { from, own, request: id })
    const matched = { ...row, project_id: project.id }
    if (own) this.open(matched, 'new')
    else this.askPerson(matched, project.name)
  }

  /** Work that was started but not reported, and whose turn will not end any more. */
  private lostWork(): ReceivedRow[] {
    return this.rows.unreported
      .all()
      .filter(
        (row) => row.session_key === null || !this.deps.sessions.get(row.session_key)?.hasTag(tagOf(row)),
      )
  }

  private askPerson(row: ReceivedRow, project: string): void {
    const { writes, approvals, sessions, emit, log } = this.deps
    const summary = REMOTE_COPY.ask(row.from_address, project, row.title, row.task)
    let card: Approval | undefined
    try {
      writes.atomicallyNow(() => {
        if (!this.rows.move(row.id, 'new', 'asked')) return
        card = approvals.create(sessions.zun.key, REMOTE_WORK_TOOL, summary, { request: row.id })
        this.rows.setCard.run(card.id, row.id)
      })
    } catch (error) {
      // The rollback removes the card's row, but not the copy that the approval store has in memory.
      if (card) approvals.decide(card.id, 'decline')
      throw error
    }
    if (!card) return
    log('approval.requested', card.sessionKey, { id: card.id, tool: card.tool })
    emit({ type: 'approval.requested', approval: card })
    this.awaitDecision(row, card.id)
  }

  /**
   * Waits for the person's decision and applies it. If that fails, the row stays "asked", and the next start tries
   * again.
   */
  private async awaitDecision(row: ReceivedRow, card: string): Promise<void> {
    const { status } = await this.deps.approvals.waitFor(card)
    if (this.stopSignal.aborted) return
    try {
      if (status === 'approved' || status === 'edited') this.open(row, 'asked')
      else this.refuse(row, 'asked', 'declined', REMOTE_COPY.declined)
    } catch (error) {
      this.deps.log('remote.handle-failed', null, { error: String(error) })
    }
  }

  /** Gives the work to a new conversation. */
  private open(row: ReceivedRow, expected: ReceivedState): void {
    const { sessions, log } = this.deps
    if (row.project_id === null || !this.rows.move(row.id, expected, 'open')) return
    const own = row.own === 1
    try {
      const conversation = sessions.create(row.project_id, { provider: 'claude' })
      const { key } = conversation
      conversation.rename(row.title)
      this.rows.setSession.run(key, row.id)
      conversation.send(row.task, {
        meta: { kind: 'network', from: row.from_address },
        tag: tagOf(row),
        ownNetwork: own,
        aiNote: REMOTE_COPY.workNote(row.from_address, row.from_title),
      })
      log('remote.opened', key, { sessionKey: key, own, request: row.request })
    } catch (error) {
      log('remote.open-failed', null, { error: String(error) })
      this.reports.report(row, 'failed', cut(String(error), 300))
    }
  }

  private refuse(
    row: ReceivedRow,
    expected: ReceivedState,
    status: 'refused' | 'declined',
    why: string,
  ): void {
    // In one transaction: after a crash in between, the sender would never get a report.
    const refused = this.deps.writes.atomicallyNow(() => {
      const moved = this.rows.move(row.id, expected, 'refused')
      if (moved) this.reports.store(row, status, why)
      return moved
    })
    if (!refused) return
    this.deps.log('remote.refused', null, { status, why })
    this.reports.sendOwed(row.id)
  }
}
