import type { Approval, ApprovalDecision, ApprovalStatus } from '@pelmoria/contract'
import type { ApprovalStore } from '../../approvals'
import type { Db } from '../../core'
import { fitCard } from '../files/file-card'
import { refusesForGood } from '../refusals'
import { isSettled } from './room-requests'
import { ROOM_COPY } from './texts'
import type { WorkerContext } from './worker-context'

/**
 * The maximum number of interrupted approvals to check, latest first. Their links are never deleted, so there may be
 * many.
 */
const MAX_CLOSED_CHECKED = 100

const DECISION_OF: Partial<Record<ApprovalStatus, ApprovalDecision>> = {
  approved: 'approve',
  edited: 'edit',
  declined: 'decline',
}

/** Copies the approvals of a request into its room. The first decision that reaches the room server counts. */
export class ApprovalMirror {
  private readonly deciding = new Set<string>()
  /** Edited inputs for which the server's answer was lost. The server stores only the status "edited". */
  private readonly edits = new Map<string, unknown>()
  /** Cards that could not be copied to the room, with their request ids. The next `sync` tries again. */
  private readonly unshown = new Map<string, string>()
  /**
   * Whether a room may still show interrupted cards as open. This happens when the connection was lost, and at each
   * quit, which stops the rooms before the agents.
   */
  private mayHaveOpenCopies = true

  constructor(
    private readonly context: WorkerContext,
    private readonly db: Db,
    private readonly approvals: Pick<ApprovalStore, 'get' | 'pending' | 'decide'>,
  ) {}

  async mirror({ id, summary }: Approval, requestId: string): Promise<void> {
    const { server, wait, log, logFailure } = this.context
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
      if (card && card.status !== 'pending') await this.updateCopy(remote, card.status)
    } catch (error) {
      if (!isSettled(error)) this.unshown.set(id, requestId)
      logFailure('room.approval.mirror-failed', error, { id })
    }
  }

  /**
   * Called when a card was closed on this PC. An interrupted card is also closed in its room; decisions reach the room
   * through `decide`.
   */
  closed({ id, status }: Approval): void {
    this.edits.delete(id)
    const remote = status === 'interrupted' && this.remoteId(id)
    if (remote) void this.updateCopy(remote, status)
  }

  /**
   * Sends a decision to the card's room. Returns undefined, synchronously, when the card must be decided on this PC
   * alone.
   */
  decide(id: string, decision: ApprovalDecision, input: unknown): Promise<{ ok: boolean }> | undefined {
    const remote = this.remoteId(id)
    // A signed-out person cannot reach the room server. Declining must still work, or the card would stay for ever.
    const isDecidedHere = remote === undefined || (decision === 'decline' && !this.context.server.me())
    return isDecidedHere ? undefined : this.decideLinked(id, remote, decision, input)
  }

  /** Copies the cards that are still missing in the rooms, and applies the decisions that were made there. */
  async sync(): Promise<void> {
    const { server, wait, logFailure } = this.context
    for (const [id, requestId] of [...this.unshown]) {
      const card = this.approvals.get(id)
      if (card) await this.mirror(card, requestId)
    }
    if (this.mayHaveOpenCopies) await this.closeLeftCopies()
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
      logFailure('room.approval.sync-failed', error)
    }
  }

  /** Closes room copies of cards whose agent no longer waits, where the room still shows them as open. */
  private async closeLeftCopies(): Promise<void> {
    const { server, wait, logFailure } = this.context
    const copies = this.db
      .prepare<[number], string>(
        `SELECT remote_id FROM room_approval_links JOIN approvals ON id = local_id
         WHERE status = 'interrupted' ORDER BY decided_at DESC LIMIT ?`,
      )
      .pluck()
      .all(MAX_CLOSED_CHECKED)
    this.mayHaveOpenCopies = false
    if (copies.length === 0) return
    try {
      for (const { id, status } of await wait(server.approvalStatus(copies))) {
        if (status === 'pending') await this.updateCopy(id, 'interrupted')
      }
    } catch (error) {
      this.mayHaveOpenCopies = !refusesForGood(error)
      logFailure('room.approval.sync-failed', error)
    }
  }

  private async decideLinked(id: string, remote: string, decision: ApprovalDecision, input: unknown) {
    const { server, wait, logFailure } = this.context
    const status = this.approvals.get(id)?.status ?? 'interrupted'
    if (status !== 'pending') {
      // The card is already closed on this PC, so close its copy in the room too.
      await this.updateCopy(remote, status)
      return { ok: false }
    }

    this.deciding.add(id)
    if (decision === 'edit') this.edits.set(id, input)
    try {
      const answer = await wait(server.decideApproval(remote, decision)).catch((error: unknown) => {
        logFailure('room.approval.decide-failed', error)
        throw new Error(ROOM_COPY.serverDown)
      })
      if (answer.ok) return { ok: this.decideHere(id, decision, input, true) }
      this.fromServer(id, answer.status)
      return { ok: false }
    } finally {
      this.deciding.delete(id)
    }
  }

  /** Applies the room server's decision to the card on this PC. */
  private fromServer(id: string, status: ApprovalStatus): void {
    if (status === 'approved') this.decideHere(id, 'approve')
    // Rooms have no editing, so "edited" came from this PC. Without the edited input the card is declined: the original
    // input was not approved.
    else if (status === 'edited' && this.edits.has(id)) this.decideHere(id, 'edit', this.edits.get(id))
    else if (status !== 'pending') this.decideHere(id, 'decline')
  }

  /** Applies a decision to this PC's approval. `byPersonHere`: the person decided on this PC, not in the room. */
  private decideHere(id: string, decision: ApprovalDecision, input?: unknown, byPersonHere = false): boolean {
    const approval = this.approvals.decide(id, decision, input)
    if (!approval) return false
    this.context.log('room.approval.decided', { id, status: approval.status, here: byPersonHere })
    this.context.emit({ type: 'approval.decided', approval })
    return true
  }

  /** Sets the copy in the room to the final status of its card. */
  private async updateCopy(remote: string, status: ApprovalStatus): Promise<void> {
    const { server, wait, logFailure } = this.context
    const decision = DECISION_OF[status]
    try {
      await wait<unknown>(decision ? server.decideApproval(remote, decision) : server.closeApproval(remote))
    } catch (error) {
      if (!decision && !refusesForGood(error)) this.mayHaveOpenCopies = true
      logFailure(decision ? 'room.approval.decide-failed' : 'room.approval.close-failed', error)
    }
  }

  private remoteId(localId: string): string | undefined {
    return this.db
      .prepare<[string], string>('SELECT remote_id FROM room_approval_links WHERE local_id = ?')
      .pluck()
      .get(localId)
  }
}
