import { type Clock, type Log, repeat } from '../core'
import type { Conversation } from '../sessions'
import { ownPerson } from './addresses'
import { type DaemonInbox, fromOwn, isLinkedToAccount } from './daemon-inbox'
import { HELD_POLL_MS, type OpenMailbox, runMailbox } from './mailbox-loop'
import type { NetworkDaemon } from './network-daemon'

const SCAN_MS = 3000
const AGENT = 'claude-code'
const NOT_TRUSTED = /pelmoria-network daemon not authenticated|socket refused/

export interface DeliveryDeps {
  daemon: Pick<NetworkDaemon, 'installed' | 'link'>
  clock: Clock
  log: Log
  /** The loaded conversations. */
  sessions(): readonly Conversation[]
  /** Whether the conversation is hidden from teammates. It still gets messages. */
  hidden?(conversation: Conversation): boolean
  /** Whether the conversation gets no mailbox, such as a project manager's seat. */
  excluded?(conversation: Conversation): boolean
  /** The signed-in cloud account. */
  account(): string | null
}

interface Loop {
  agentSessionId: string
  hidden: boolean
  stopping: AbortController
  ended: Promise<void>
}

/** Gives the conversations mailboxes in the team network, and delivers the messages that arrive there. */
export class NetworkDelivery {
  private stopUpdates: (() => void) | undefined
  private readonly loops = new Map<Conversation, Loop>()
  /**
   * Delivered messages that are not confirmed to the daemon yet, by agent session id. Not part of `Loop`, since hiding
   * the conversation from teammates starts a new loop.
   */
  private readonly unconfirmed = new Map<string, { msgId: string; ids: string[] }>()

  constructor(private readonly deps: DeliveryDeps) {}

  start(): void {
    if (!this.deps.daemon.installed || this.stopUpdates) return
    this.stopUpdates = repeat(this.deps.clock, SCAN_MS, () => this.updateLoops())
    this.updateLoops()
  }

  /** Opens and closes mailboxes as needed now, instead of at the next scan. */
  refresh(): void {
    if (this.stopUpdates) this.updateLoops()
  }

  async stop(): Promise<void> {
    this.stopUpdates?.()
    this.stopUpdates = undefined
    const loops = [...this.loops.values()]
    this.loops.clear()
    for (const { stopping } of loops) stopping.abort()
    await Promise.all(loops.map(({ ended }) => ended))
  }

  private updateLoops(): void {
    const { sessions, hidden, excluded } = this.deps
    const wanted = new Map<Conversation, Pick<Loop, 'agentSessionId' | 'hidden'>>()
    for (const conversation of sessions()) {
      const agentSessionId = conversation.providerSessionId
      if (agentSessionId === null || conversation.lacks('teamMessages') || excluded?.(conversation)) continue
      wanted.set(conversation, { agentSessionId, hidden: hidden?.(conversation) === true })
    }
    for (const [conversation, loop] of this.loops) {
      const now = wanted.get(conversation)
      if (now?.agentSessionId === loop.agentSessionId && now.hidden === loop.hidden) continue
      loop.stopping.abort()
      this.loops.delete(conversation)
    }
    for (const [conversation, { agentSessionId, hidden }] of wanted) {
      if (!this.loops.has(conversation)) this.startLoop(conversation, agentSessionId, hidden)
    }
  }

  private startLoop(conversation: Conversation, agentSessionId: string, hidden: boolean): void {
    const { daemon, clock } = this.deps
    const link = daemon.link()
    if (!link) return
    const stopping = new AbortController()
    const key = `${AGENT}:${agentSessionId}`
    const ended = runMailbox({
      link,
      clock,
      signal: stopping.signal,
      session: {
        key,
        agent: AGENT,
        cwd: conversation.cwd,
        agent_session_id: agentSessionId,
        ...(hidden && { hidden }),
      },
      serve: (mailbox) => {
        this.log(conversation, 'network.registered', { address: mailbox.address, hidden })
        return this.deliver(conversation, agentSessionId, mailbox)
      },
      onFailure: (error) =>
        this.log(conversation, NOT_TRUSTED.test(error) ? 'network.refused' : 'network.retry', { error }),
    }).then(() => {
      if (this.loops.get(conversation)?.ended === ended) this.loops.delete(conversation)
    })
    this.loops.set(conversation, { agentSessionId, hidden, stopping, ended })
  }

  private async deliver(
    conversation: Conversation,
    agentSessionId: string,
    mailbox: OpenMailbox,
  ): Promise<void> {
    for (;;) {
      const handed = this.unconfirmed.get(agentSessionId)
      if (handed) {
        // A queued chat message exists only in memory, so the daemon keeps its copy until the turn has begun.
        while (conversation.isHeld(handed.msgId)) await mailbox.pause(HELD_POLL_MS)
        await mailbox.confirm(handed.ids)
        this.unconfirmed.delete(agentSessionId)
      }
      const inbox = await mailbox.inbox()
      if (inbox.messages.length === 0) continue
      if (this.deps.excluded?.(conversation)) return this.log(conversation, 'network.excluded', {})
      const senders = [...new Set(inbox.messages.map(({ from }) => from))].join(', ')
      const msgId = conversation.receive(
        inbox.text,
        senders,
        this.isFromOwnPcs(conversation, inbox, mailbox.address),
      )
      this.unconfirmed.set(agentSessionId, { msgId, ids: inbox.messages.flatMap(({ id }) => id ?? []) })
    }
  }

  /** Whether every message comes from one of the person's own computers. */
  private isFromOwnPcs(conversation: Conversation, inbox: DaemonInbox, address: string | null): boolean {
    const account = this.deps.account()
    const isLinked = isLinkedToAccount(inbox, account)
    if (!isLinked && inbox.sameAccount.length > 0) {
      this.log(conversation, 'network.account_mismatch', {
        daemon: inbox.account !== undefined,
        signedIn: account !== null,
      })
    }
    return inbox.messages.every((message) =>
      fromOwn(message, ownPerson(address), isLinked ? inbox.sameAccount : []),
    )
  }

  private log({ key }: Conversation, kind: string, detail: object): void {
    this.deps.log(kind, key, { sessionKey: key, ...detail })
  }
}
