/*
 * Keeps the application's mailbox open at the daemon and passes each usable message on by its
 * type: reports to the part that sent work out, requests to the part that takes work in, and
 * questions about projects to a direct answer. `start` begins a loop that serves the mailbox in
 * rounds until `stop` aborts the signal they share. Events of conversations come in through the
 * other public methods and are forwarded. A message is confirmed after it was handled, so a
 * failure or a queued report leaves it with the daemon for another round.
 */
import {
  APP_AGENT,
  type DaemonMessage,
  fromOwn,
  HELD_POLL_MS,
  isLinkedToAccount,
  type OpenMailbox,
  ownPerson,
  pcLabelDoing,
  peerAddress,
  RETRY_MS,
  runMailbox,
} from '../network'
import type { Conversation, TurnEnd } from '../sessions'
import { APP_KEY, type AppPost, appPost } from './app-mailboxes'
import { parseEnvelope, projectList } from './envelope'
import { ReceivedWork } from './received-work'
import type { RemoteWorkDeps } from './remote-work-deps'
import { SentWork, type WorkInput } from './sent-work'

const APP_NAME = 'pelmoria'
/** How often unsent reports are retried. The sender waits for them, and this PC may run for weeks. */
const OWED_RETRY_MS = 5 * 60_000

/** Exchanges work between the team's computers. Keeps the application's own mailbox open and handles its messages. */
export class RemoteWork {
  /**
   * Shared by the loop, the post and the received work. An aborted signal cannot be reset, so a
   * stopped instance cannot be used again.
   */
  private readonly stopping = new AbortController()
  private readonly post: AppPost
  private readonly sent: SentWork
  private readonly received: ReceivedWork
  /** The address of the mailbox; null until it is registered, and after the stop. */
  private address: string | null = null
  private loop: Promise<void> | undefined

  constructor(private readonly deps: RemoteWorkDeps) {
    const { signal } = this.stopping
    this.post = appPost(deps.daemon, signal)
    this.sent = new SentWork(deps, this.post, () => this.address !== null)
    this.received = new ReceivedWork(deps, this.post, signal)
  }

  start(): void {
    const { daemon, clock, home, log } = this.deps
    const link = daemon.link()
    // A second call does nothing. Without a link `loop` stays unset, so a later call can still
    // start it.
    if (this.loop || !link) return
    this.received.resume()
    this.loop = runMailbox({
      link,
      clock,
      signal: this.stopping.signal,
      session: { key: APP_KEY, agent: APP_AGENT, name: APP_NAME, cwd: home },
      serve: (mailbox) => this.serve(mailbox),
      onFailure: (error) => log('remote.retry', null, { error }),
    })
  }

  async stop(): Promise<void> {
    this.stopping.abort()
    // From here on `startWork` refuses with `notReady`, while the loop and the reports under way
    // come to their end.
    this.address = null
    await Promise.all([this.loop, this.received.reports.allSent()])
  }

  startWork(coordinator: string, input: WorkInput): ReturnType<SentWork['startWork']> {
    return this.sent.startWork(coordinator, input)
  }

  turnEnded(conversation: Conversation, end: TurnEnd): void {
    this.received.turnEnded(conversation, end)
  }

  handedOver(from: string, to: string): void {
    this.sent.handedOver(from, to)
  }

  conversationRemoved(): void {
    this.received.conversationRemoved()
  }

  /**
   * Leaves only by an exception. `announced` and `flushedAt` are local, so a newly registered
   * mailbox gets its status and a flush of the reports in its first round.
   */
  private async serve(mailbox: OpenMailbox): Promise<never> {
    const { address } = mailbox
    this.address = address
    this.deps.log('remote.registered', null, { address })
    let announced = ''
    // Makes the first round flush at once, since the difference to any time is infinite.
    let flushedAt = Number.NEGATIVE_INFINITY
    for (;;) {
      const now = this.deps.clock.now()
      if (now - flushedAt >= OWED_RETRY_MS) {
        flushedAt = now
        await this.received.reports.flushReports()
      }
      const name = this.deps.pcName()?.trim()
      if (name && name !== announced) {
        await mailbox.setStatus(pcLabelDoing(name))
        // Noted after the call, so a name whose status could not be set is not taken for
        // announced.
        announced = name
      }
      await this.handleMail(mailbox)
    }
  }

  /** Waits some time for messages, and handles them. */
  private async handleMail(mailbox: OpenMailbox): Promise<void> {
    const inbox = await mailbox.inbox()
    // Unless the inbox is linked to the signed-in account, its list is ignored and cannot make a
    // sender count as the person's own.
    const sameAccount = isLinkedToAccount(inbox, this.deps.account()) ? inbox.sameAccount : []
    const delivered: string[] = []
    let failed = false
    for (const message of inbox.messages) {
      try {
        const done = await this.handle(message, fromOwn(message, ownPerson(mailbox.address), sameAccount))
        // A message without an id cannot be confirmed even when it is done. It then counts as
        // unconfirmed below and leads to a pause.
        if (done && message.id !== undefined) delivered.push(message.id)
      } catch (error) {
        // An error during the stop must end the loop. Any other is logged, and the remaining
        // messages are still handled.
        this.stopping.signal.throwIfAborted()
        this.deps.log('remote.handle-failed', null, { error: String(error) })
        failed = true
      }
    }
    if (delivered.length > 0) await mailbox.confirm(delivered)
    // Wait, since the daemon returns unconfirmed messages again at once.
    if (delivered.length < inbox.messages.length) await mailbox.pause(failed ? RETRY_MS : HELD_POLL_MS)
  }

  /** Returns false when the daemon must keep the message for now. */
  private async handle({ id, from, body, sentAt }: DaemonMessage, own: boolean): Promise<boolean> {
    const envelope = parseEnvelope(body)
    if (id === undefined || from === undefined || !envelope) {
      this.deps.log('remote.dropped', null, { from })
      // Counts as done, since a message that cannot be used would otherwise come back in each
      // round.
      return true
    }
    if (envelope.type === 'report') return this.sent.onReport(envelope, from, own)
    if (envelope.type === 'projects') await this.onProjectsAsk(envelope.id, from, own)
    if (envelope.type === 'request') {
      await this.received.onRequest(envelope, { msgId: id, from: peerAddress(from), own, sentAt })
    }
    return true
  }

  /** Only the person's own computers may see the names of the projects. */
  private async onProjectsAsk(question: string, from: string, own: boolean): Promise<void> {
    const { projects, log } = this.deps
    const peer = peerAddress(from)
    if (!own || !(await this.post.isApp(peer))) return log('remote.projects-refused', null, { from })
    await this.post.send(
      peer,
      projectList(
        question,
        projects().map(({ name }) => name),
      ),
    )
  }
}
