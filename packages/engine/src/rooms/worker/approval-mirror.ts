import type { Approval, ApprovalDecision, ApprovalStatus } from '@pelmoria/contract'
import type { ApprovalStore } from '../../approvals'
import type { Db } from '../../core'
import { fitCard } from '../files/file-card'
import { refusesForGood } from '../refusals'
import { isSettled } from './room-requests'
import { ROOM_COPY } from './texts'
import type { WorkerContext } from './worker-context'

/** So many of the latest interrupted cards are looked after, since their links stay for ever. */
const CLOSED_LATELY = 100

const DECISION_OF: Partial<Record<ApprovalStatus, ApprovalDecision>> = {
  approved: 'approve',
  edited: 'edit',
  declined: 'decline',
}

/** Shows the approvals of a request in its room. The decision that reaches the room server first holds. */
export class ApprovalMirror {
  private readonly deciding = new Set<string>()
  /** The inputs of edits that the server may have taken without answering. The room never learns them. */
  private readonly edits = new Map<string, unknown>()
  /** Cards that the server did not answer for, with their requests. Without a copy in the room nobody looks for them. */
  private readonly unshown = new Map<string, string>()
  /** Copies of interrupted cards may still be open: agents end after the rooms at a quit, or the line was lost. */
  private leftOpen = true

  constructor(
    private readonly context: WorkerContext,
    private readonly db: Db,
    private readonly approvals: Pick<ApprovalStore, 'get' | 'pending' | 'decide'>,
  ) {}

  async mirror({ id, summary }: Approval, requestId: string): Promise<void> {
    const { server, wait, log, failed } = this.context
    this.unshown.delete(id)
    try {
      const remote = await wait(server.openApproval(requestId, fitCard(summary), id))
      this.db
        .prepare(
          'INSERT OR IGNORE INTO room_approval_links (local_id, remote_id, request_id) VALUES (?, ?, ?)',
        )
        .run(id, remote, requestId)
      log('room.approval.mirrored', { id, remote })
      const card = this.approvals.get(id)
      if (card && card.status !== 'pending') await this.settleCopy(remote, card.status)
    } catch (error) {
      if (!isSettled(error)) this.unshown.set(id, requestId)
      failed('room.approval.mirror-failed', error, { id })
    }
  }

  /** The card was settled on this PC, by whatever means. */
  settled({ id, status }: Approval): void {
    this.edits.delete(id)
    const remote = status === 'interrupted' && this.remoteId(id)
    if (remote) void this.settleCopy(remote, status)
  }

  /** Undefined, and that at once, for a card that is decided on this PC alone. */
  decide(id: string, decision: ApprovalDecision, input: unknown): Promise<{ ok: boolean }> | undefined {
    const remote = this.remoteId(id)
    // Nobody who is signed out can ask the room's server. They may still say no, or the card would never go.
    const asksNobody = remote === undefined || (decision === 'decline' && !this.context.server.me())
    return asksNobody ? undefined : this.decideLinked(id, remote, decision, input)
  }

  /** Takes over what was decided in the rooms. */
  async sync(): Promise<void> {
    const { server, wait, failed } = this.context
    for (const [id, requestId] of [...this.unshown]) {
      const card = this.approvals.get(id)
      if (card) await this.mirror(card, requestId)
    }
    if (this.leftOpen) await this.closeLeft()
    const open = new Map<string, string>()
    for (const { id } of this.approvals.pending()) {
      const remote = !this.deciding.has(id) && this.remoteId(id)
      if (remote) open.set(remote, id)
    }
    if (open.size === 0) return
    try {
      for (const row of await wait(server.approvalStatus([...open.keys()]))) {
        const id = open.get(row.id)
        if (id && !this.deciding.has(id)) this.fromServer(id, row.status)
      }
    } catch (error) {
      failed('room.approval.sync-failed', error)
    }
  }

  /** Closes what a room still offers although no agent waits for it. */
  private async closeLeft(): Promise<void> {
    const { server, wait, failed } = this.context
    const copies = this.db
      .prepare<[number], string>(
        `SELECT remote_id FROM room_approval_links JOIN approvals ON id = local_id
         WHERE status = 'interrupted' ORDER BY decided_at DESC LIMIT ?`,
      )
      .pluck()
      .all(CLOSED_LATELY)
    this.leftOpen = false
    if (copies.length === 0) return
    try {
      for (const { id, status } of await wait(server.approvalStatus(copies))) {
        if (status === 'pending') await this.settleCopy(id, 'interrupted')
      }
    } catch (error) {
      this.leftOpen = !refusesForGood(error)
      failed('room.approval.sync-failed', error)
    }
  }

  private async decideLinked(id: string, remote: string, decision: ApprovalDecision, input: unknown) {
    const { server, wait, failed } = this.context
    const status = this.approvals.get(id)?.status ?? 'interrupted'
    if (status !== 'pending') {
      // The room must not show a consent to something that will never run.
      await this.settleCopy(remote, status)
      return { ok: false }
    }

    this.deciding.add(id)
    if (decision === 'edit') this.edits.set(id, input)
    try {
      const answer = await wait(server.decideApproval(remote, decision)).catch((error: unknown) => {
        failed('room.approval.decide-failed', error)
        throw new Error(ROOM_COPY.serverDown)
      })
      if (answer.ok) return { ok: this.decideHere(id, decision, input, true) }
      this.fromServer(id, answer.status)
      return { ok: false }
    } finally {
      this.deciding.delete(id)
    }
  }

  private fromServer(id: string, status: ApprovalStatus): void {
    if (status === 'approved') this.decideHere(id, 'approve')
    // Nobody edits in a room, so "edited" never stands for the input that the card was raised with.
    else if (status === 'edited' && this.edits.has(id)) this.decideHere(id, 'edit', this.edits.get(id))
    else if (status !== 'pending') this.decideHere(id, 'decline')
  }

  private decideHere(id: string, decision: ApprovalDecision, input?: unknown, here = false): boolean {
    const approval = this.approvals.decide(id, decision, input)
    if (!approval) return false
    this.context.log('room.approval.decided', { id, status: approval.status, here })
    this.context.emit({ type: 'approval.decided', approval })
    return true
  }

  /** Brings the room's copy to the status that its card has ended in. */
  private async settleCopy(remote: string, status: ApprovalStatus): Promise<void> {
    const { server, wait, failed } = this.context
    const decision = DECISION_OF[status]
    try {
      await wait<unknown>(decision ? server.decideApproval(remote, decision) : server.closeApproval(remote))
    } catch (error) {
      if (!decision && !refusesForGood(error)) this.leftOpen = true
      failed(decision ? 'room.approval.decide-failed' : 'room.approval.close-failed', error)
    }
  }

  private remoteId(localId: string): string | undefined {
    return this.db
      .prepare<[string], string>('SELECT remote_id FROM room_approval_links WHERE local_id = ?')
      .pluck()
      .get(localId)
  }
}
