import { PERSON } from '../approvals'
import { COORDINATOR_COPY, checkText, cleanTitle, fold } from '../coordinator'
import { cut } from '../core'
import { networkView, peerAddress } from '../network'
import type { Conversation } from '../sessions'
import { type ToolResult, toolError, toolTexts } from '../tool-servers'
import { type AppPost, appMailboxes } from './app-mailboxes'
import { fits, newId, type WorkReport, type WorkRequest } from './envelope'
import type { RemoteWorkDeps } from './remote-work-deps'
import { NONE, REMOTE_COPY, UNTITLED } from './texts'

const COMPUTER_TAG = 'computer:'

export interface WorkInput {
  computer: string
  project?: string
  title: string
  task: string
}

interface SentRow {
  coordinator: string
  to_address: string
  machine: string
  title: string
  reported_at: number | null
}

/** The agent's request is not allowed. The message explains why to the agent. */
class Refused extends Error {}

/** Work that this computer has sent to others, and the reports that come back. */
export class SentWork {
  /** The reports that are still queued as chat messages: request id → message id. */
  private readonly queuedReports = new Map<string, string>()
  private readonly rows

  constructor(
    private readonly deps: RemoteWorkDeps,
    private readonly post: AppPost,
    /** Whether the application's mailbox is registered. Without it no report could come back. */
    private readonly ready: () => boolean,
  ) {
    const { db, writes } = deps
    this.rows = {
      add: db.prepare<[string, string, string, string, string, string, number]>(
        'INSERT INTO remote_out (id, coordinator, to_address, machine, project, title, created_at) VALUES (?, ?, ?, ?, ?, ?, ?)',
      ),
      get: db.prepare<[string], SentRow>('SELECT * FROM remote_out WHERE id = ?'),
      remove: db.prepare<[string]>('DELETE FROM remote_out WHERE id = ?'),
      reported: db.prepare<[number, string]>('UPDATE remote_out SET reported_at = ? WHERE id = ?'),
      handOver: writes.prepare<[string, string]>(
        'UPDATE remote_out SET coordinator = ? WHERE coordinator = ? AND reported_at IS NULL',
      ),
    }
  }

  /** The handler of the tool `computer_start`. */
  async startWork(key: string, input: WorkInput): Promise<ToolResult> {
    try {
      return toolTexts(await this.send(key, input))
    } catch (error) {
      if (error instanceof Refused) return toolError(error.message)
      this.deps.log('remote.send-failed', key, { sessionKey: key, error: String(error) })
      return toolError(REMOTE_COPY.sentRefused(cut(String(error), 300)))
    }
  }

  /** Called when the conversation `to` replaces `from`. The new one then gets the reports. */
  handedOver(from: string, to: string): void {
    this.rows.handOver.run(to, from)
    // Drop a report still queued in the old conversation; the daemon delivers it again.
    const old = this.deps.sessions.get(from)
    for (const [request, msgId] of this.queuedReports)
      if (old?.dropHeld(msgId)) this.queuedReports.delete(request)
  }

  /** Returns false while the report is queued: it exists only in memory then, so the daemon must keep its copy. */
  onReport({ request, status, answer }: WorkReport, from: string, own: boolean): boolean {
    const { sessions, clock, log } = this.deps
    const row = this.rows.get.get(request)
    if (row?.to_address !== peerAddress(from)) {
      log('remote.report-unknown', null, { from })
      return true
    }
    if (row.reported_at !== null) return true
    const coordinator = sessions.get(row.coordinator)
    if (coordinator) {
      const text = `${REMOTE_COPY.reportHead(row.machine, row.title, status)}\n\n${answer}`
      const msgId =
        this.queuedReports.get(request) ??
        coordinator.send(text, { meta: { kind: 'network', from }, ownNetwork: own, network: 'coordinated' })
      this.queuedReports.set(request, msgId)
      if (coordinator.isHeld(msgId)) return false
    } else log('remote.report-orphan', null, { request })
    this.rows.reported.run(clock.now(), request)
    this.queuedReports.delete(request)
    return true
  }

  private async send(key: string, input: WorkInput) {
    const { sessions, clock, log } = this.deps
    const coordinator = sessions.get(key)
    if (!coordinator?.mayCoordinate) throw new Refused(REMOTE_COPY.off)
    if (coordinator.origin !== PERSON) throw new Refused(REMOTE_COPY.notOwner)
    const tagged = coordinator.ownerTagged.flatMap((tag) =>
      tag.startsWith(COMPUTER_TAG) ? tag.slice(COMPUTER_TAG.length) : [],
    )
    const reference = input.computer.trim()
    if (tagged.length === 0 || reference === '') throw new Refused(REMOTE_COPY.notTagged(reference || NONE))
    const request = this.requestOf(coordinator, input)
    if (!this.ready()) throw new Refused(REMOTE_COPY.notReady)

    const { address, machine, shown } = await this.findComputer(reference, tagged)
    const { id, project, title } = request
    // Stored first, since the report may come before the daemon's answer.
    this.rows.add.run(id, key, address, shown, project, title, clock.now())
    const { state, note } = await this.post.send(address, request)
    if (state === 'refused') {
      this.rows.remove.run(id)
      throw new Refused(REMOTE_COPY.sentRefused(cut(note, 300)))
    }
    log('remote.sent', key, { sessionKey: key, request: id, machine, state })
    coordinator.post('system', REMOTE_COPY.sent(shown, title), { kind: 'network', from: address })
    return { request: id, computer: shown, project, state }
  }

  private requestOf(coordinator: Conversation, { task, ...input }: WorkInput): WorkRequest {
    const title = cleanTitle(input.title)
    const problem = title === '' ? REMOTE_COPY.noTitle : checkText(task)
    if (problem !== null) throw new Refused(problem)
    const project = this.projectFor(coordinator, input.project?.trim() ?? '')
    const fromTitle = cleanTitle(coordinator.title) || UNTITLED
    const request: WorkRequest = { type: 'request', id: newId(), project, title, task, fromTitle }
    if (!fits(request)) throw new Refused(COORDINATOR_COPY.tooLong)
    return request
  }

  /** The name of the conversation's own project, or of a project that the person tagged. */
  private projectFor({ projectId, ownerTagged }: Conversation, given: string): string {
    const projects = this.deps.projects()
    const own = projects.find(({ id }) => id === projectId)?.name
    if (own && (given === '' || fold(given) === fold(own))) return own
    const [only, ...more] = projects.filter(
      ({ id, name }) => ownerTagged.includes(id) && fold(name) === fold(given),
    )
    if (!only || more.length > 0) throw new Refused(REMOTE_COPY.notTaggedProject(given))
    return only.name
  }

  private async findComputer(reference: string, taggedIds: string[]) {
    const directory = await this.post.directory()
    const { machines } = networkView(directory)
    const tagged = directory.machines
      .filter(({ id, isMe }) => !isMe && taggedIds.includes(id))
      .map((entry) => ({
        ...entry,
        shown: machines.find(({ id }) => id === entry.id)?.label ?? entry.machine,
      }))
    const found = tagged.filter(
      ({ id, machine, shown }) => id === reference || [machine, shown].map(fold).includes(fold(reference)),
    )
    const [target] = found
    if (!target)
      throw new Refused(
        REMOTE_COPY.notTagged(
          reference,
          tagged.map(({ shown }) => shown),
        ),
      )
    if (found.length > 1) throw new Refused(REMOTE_COPY.sameName(reference, found))
    // A mailbox is known only by the names of its person and computer, so another computer of the same name could get
    // the work.
    const hasTargetName = ({ person, machine, isMe }: { person: string; machine: string; isMe: boolean }) =>
      !isMe && person === target.person && machine === target.machine
    const mailbox = appMailboxes(directory).find(hasTargetName)
    if (!target.online || !mailbox) throw new Refused(REMOTE_COPY.noWork(target.shown))
    if (directory.machines.filter((one) => one.online && hasTargetName(one)).length > 1) {
      throw new Refused(REMOTE_COPY.namesakes(target.machine))
    }
    return { ...target, address: mailbox.address }
  }
}
