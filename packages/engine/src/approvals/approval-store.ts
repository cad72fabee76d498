import { randomUUID } from 'node:crypto'
import type { Approval, ApprovalDecision, ApprovalStatus } from '@pelmoria/contract'
import type { Clock, Db, Statements } from '../core'
import { type LateCall, LateCalls } from './late-calls'
import { commandRule } from './shell/shell-rules'
import { isWatched, PERSON, type TurnOrigin } from './turn-origin'
import { remembersAtPcOnly } from './vault/vault-tools'

type SettledStatus = Exclude<ApprovalStatus, 'pending'>

const STATUS: Record<ApprovalDecision, SettledStatus> = {
  approve: 'approved',
  edit: 'edited',
  decline: 'declined',
}

/**
 * Invisible Unicode characters that reorder the displayed text. With them a command on a card could look like a
 * comment.
 */
const REORDERING = /[\u202a-\u202e\u2066-\u2069]/g

interface ApprovalRow {
  id: string
  session_key: string
  tool: string
  summary: string
  input: string | null
  status: ApprovalStatus
  created_at: number
}

export interface AskedApproval {
  approval: Approval
  askedAt: number
}

/**
 * Stores every request for the person's consent, pending or decided. The pending ones are also held in memory, since
 * they are counted on every change of a conversation.
 */
export class ApprovalStore {
  private readonly pendingById = new Map<string, AskedApproval>()
  /** Cards that were decided while the disk was full. Their database rows may still say "pending". */
  private readonly settledUnstored = new Map<string, Approval>()
  private readonly waiters = new Map<string, ((approval: Approval) => void)[]>()
  /** Cards that may not be edited. Not stored, since a restart also ends the agents that wait for them. */
  private readonly noEdit = new Set<string>()
  /** Cards without "always allow", because their command needs consent even with a rule. Not stored, like `noEdit`. */
  private readonly noRule = new Set<string>()
  private readonly grantOffers = new Map<string, string>()
  readonly late: LateCalls
  private readonly statements

  constructor(
    private readonly db: Db,
    private readonly clock: Clock,
    /** Pass deferred writes here, so that cards can be decided while the disk is full. */
    writes: Statements = db,
  ) {
    this.statements = {
      insert: writes.prepare<[string, string, string, string, string, number]>(
        `INSERT INTO approvals (id, session_key, tool, summary, input, status, created_at)
         VALUES (?, ?, ?, ?, ?, 'pending', ?)`,
      ),
      get: db.prepare<[string], ApprovalRow>('SELECT * FROM approvals WHERE id = ?'),
      settle: writes.prepare<[SettledStatus, number, string | null, string]>(
        `UPDATE approvals SET status = ?, decided_at = ?, input = coalesce(?, input)
         WHERE id = ? AND status = 'pending'`,
      ),
    }
    this.late = new LateCalls(db, writes)
    for (const id of this.late.ids) {
      this.noEdit.add(id)
      this.noRule.add(id)
    }
    const pending = db.prepare<[], ApprovalRow>(
      `SELECT * FROM approvals WHERE status = 'pending' ORDER BY created_at, rowid`,
    )
    for (const row of pending.iterate()) {
      this.pendingById.set(row.id, { approval: this.toApproval(row), askedAt: row.created_at })
    }
  }

  create(
    sessionKey: string,
    tool: string,
    text: string,
    input: unknown,
    options: Pick<Approval, 'noEdit' | 'grantOffer'> & { noRule?: boolean } = {},
  ): Approval {
    const id = randomUUID()
    const askedAt = this.clock.now()
    const summary = text.replace(REORDERING, '')
    const json = JSON.stringify(input ?? null).replace(REORDERING, '')
    this.statements.insert.run(id, sessionKey, tool, summary, json, askedAt)
    if (options.noEdit) this.noEdit.add(id)
    if (options.noRule) this.noRule.add(id)
    if (options.grantOffer) this.grantOffers.set(id, options.grantOffer)
    const approval = this.toApproval({
      id,
      session_key: sessionKey,
      tool,
      summary,
      input: json,
      status: 'pending',
    })
    this.pendingById.set(id, { approval, askedAt })
    return approval
  }

  get(id: string): Approval | null {
    const known = this.pendingById.get(id)?.approval ?? this.settledUnstored.get(id)
    if (known) return known
    const row = this.statements.get.get(id)
    return row ? this.toApproval(row) : null
  }

  /** The pending cards of one conversation, or of all, oldest first. */
  pending(sessionKey?: string): Approval[] {
    const all = [...this.pendingById.values()].map(({ approval }) => approval)
    return sessionKey === undefined ? all : all.filter((approval) => approval.sessionKey === sessionKey)
  }

  pendingAsked(): AskedApproval[] {
    return [...this.pendingById.values()]
  }

  /** Decides a pending card. Returns null if the card is not pending or may not be edited. */
  decide(id: string, decision: ApprovalDecision, updatedInput?: unknown): Approval | null {
    if (decision === 'edit' && this.noEdit.has(id)) return null
    const input = decision === 'edit' && updatedInput !== undefined ? JSON.stringify(updatedInput) : null
    return this.recordOutcome(id, STATUS[decision], input)
  }

  /** Lets the agent go on without an answer, while the card stays open. Resolves `waitFor` with the card as it is. */
  makeLate(id: string, call: LateCall): void {
    const asked = this.pendingById.get(id)
    if (!asked || asked.approval.late) return
    this.late.add(id, call)
    const approval: Approval = { ...asked.approval, late: true }
    this.pendingById.set(id, { ...asked, approval })
    this.resolveWaiters(approval)
  }

  /**
   * Gives the conversation's late calls a stricter origin, except those that come from work which the person watches.
   */
  raiseLate(sessionKey: string, origin: TurnOrigin): void {
    for (const id of this.late.ids) {
      const isWatchedCall = isWatched(this.late.get(id)?.origin ?? PERSON)
      if (!isWatchedCall && this.get(id)?.sessionKey === sessionKey) this.late.raise(id, origin)
    }
  }

  /** Returns null if the card is not pending. */
  closeOne(id: string, status: SettledStatus): Approval | null {
    return this.recordOutcome(id, status, null)
  }

  /** Closes the pending cards of a conversation, except those to keep. */
  closePending(
    sessionKey: string,
    status: SettledStatus,
    keep: (card: Approval) => boolean = () => false,
  ): Approval[] {
    return this.close(
      this.pending(sessionKey).filter((card) => !keep(card)),
      status,
    )
  }

  /**
   * Closes the pending cards of all conversations whose tool name starts with the prefix. Used at the start for cards
   * of the engine's previous run, since nothing waits for their answers any more.
   */
  closeByToolPrefix(prefix: string, status: SettledStatus): Approval[] {
    return this.close(
      this.pending().filter(({ tool }) => tool.startsWith(prefix)),
      status,
    )
  }

  /** Resolves when the card is decided or becomes late. */
  waitFor(id: string): Promise<Approval> {
    const approval = this.get(id)
    if (approval && approval.status !== 'pending') return Promise.resolve(approval)
    return new Promise((resolve) => {
      this.waiters.set(id, [...(this.waiters.get(id) ?? []), resolve])
    })
  }

  private close(approvals: Approval[], status: SettledStatus): Approval[] {
    return approvals.flatMap(({ id }) => this.recordOutcome(id, status, null) ?? [])
  }

  private recordOutcome(id: string, status: SettledStatus, input: string | null): Approval | null {
    if (!this.db.open) return null // the engine has stopped; the agent gets no answer
    const card = this.pendingById.get(id)?.approval
    if (!card) return null
    this.statements.settle.run(status, this.clock.now(), input, id)
    this.pendingById.delete(id)
    this.grantOffers.delete(id)
    const { sessionKey, tool, summary } = card
    const json = input ?? JSON.stringify(card.input)
    const approval = this.toApproval({ id, session_key: sessionKey, tool, summary, input: json, status })
    if (this.statements.get.get(id)?.status !== status) this.settledUnstored.set(id, approval) // the disk is full
    if (status !== 'approved' && status !== 'edited') this.late.remove(id)
    this.resolveWaiters(approval)
    return approval
  }

  private resolveWaiters(approval: Approval): void {
    const waiters = this.waiters.get(approval.id) ?? []
    this.waiters.delete(approval.id)
    for (const wake of waiters) wake(approval)
  }

  private toApproval(row: Omit<ApprovalRow, 'created_at'>): Approval {
    const { id, session_key: sessionKey, tool, summary, status } = row
    const input = row.input === null ? null : JSON.parse(row.input)
    const rule = this.noRule.has(id) ? null : rememberedRule(sessionKey, tool, input)
    const grantOffer = this.grantOffers.get(id)
    return {
      id,
      sessionKey,
      tool,
      summary,
      input,
      status,
      ...(rule !== null && { rule }),
      ...(remembersAtPcOnly(tool) && { rememberPcOnly: true }),
      ...(this.noEdit.has(id) && { noEdit: true }),
      ...(grantOffer !== undefined && { grantOffer }),
      ...(this.late.get(id) && { late: true }),
    }
  }
}

/** The rule that "always allow" stores. Rooms and checks get none, since they are not the person's own work. */
const rememberedRule = (sessionKey: string, tool: string, input: { command?: unknown } | null) => {
  const command = input?.command
  if (tool !== 'Bash' || /^(?:room|check):/.test(sessionKey) || typeof command !== 'string') return null
  return commandRule(command)
}
