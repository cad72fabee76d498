import { type MailItem, type MailRef, type MailState, mailCategoryOf } from '@pelmoria/contract'
import type { Statement } from 'better-sqlite3'
import type { Clock, Db } from '../core'

/** The autopilot's settings for one Google account, and its position in that mailbox. */
export interface MailAutopilotAccount {
  accountId: string
  enabled: boolean
  dailyCap: number
  tone: string
  /** The next poll reads Gmail's history from here. */
  historyId: string | null
  /** The Gmail label that marks this PC as the one that runs the autopilot. */
  ownerLabelId: string | null
  otherPc: string | null
  cappedDay: string | null
  cappedCount: number
  enabledAt: number | null
}

type NewMailItem = MailRef & Pick<MailItem, 'threadId' | 'from' | 'subject' | 'receivedAt'>

const PATCH_COLUMNS = {
  summary: 'summary',
  category: 'category',
  draftId: 'draft_id',
  draftVersion: 'draft_version',
  draftHash: 'draft_hash',
  draftBody: 'draft_body',
  replyTo: 'reply_to',
  approvalId: 'approval_id',
  tries: 'tries',
  error: 'error',
  notifiedAt: 'notified_at',
} as const

type MailPatch = Partial<Pick<MailItem & { notifiedAt: number | null }, keyof typeof PATCH_COLUMNS>>

const ITEMS = `SELECT account_id AS accountId, message_id AS messageId, thread_id AS threadId, state,
  from_addr AS "from", subject, received_at AS receivedAt, summary, category, draft_id AS draftId,
  draft_version AS draftVersion, draft_hash AS draftHash, draft_body AS draftBody, reply_to AS replyTo,
  approval_id AS approvalId, tries, error, created_at AS createdAt, updated_at AS updatedAt FROM mail_item`
const ONE_ITEM = 'account_id = ? AND message_id = ?'
const OLDEST_FIRST = 'ORDER BY created_at, message_id'
const NEWEST_FIRST = 'ORDER BY created_at DESC, message_id'

const ACCOUNTS = `SELECT account_id AS accountId, enabled, daily_cap AS dailyCap, tone, history_id AS historyId,
  owner_label_id AS ownerLabelId, other_pc AS otherPc, capped_day AS cappedDay, capped_count AS cappedCount,
  enabled_at AS enabledAt FROM mail_account`

const UNSET_ACCOUNT: Omit<MailAutopilotAccount, 'accountId'> = {
  enabled: false,
  dailyCap: 50,
  tone: '',
  historyId: null,
  ownerLabelId: null,
  otherPc: null,
  cappedDay: null,
  cappedCount: 0,
  enabledAt: null,
}

/** The autopilot's two tables. */
export class MailStore {
  /** Prepared on first use, since most people never switch the autopilot on. */
  private readonly statements = new Map<string, Statement>()

  constructor(
    private readonly db: Db,
    private readonly clock: Clock,
  ) {}

  /** Stores a mail. Returns false if it is stored already. */
  add(item: NewMailItem, state: MailState = 'new'): boolean {
    const insert = `INSERT INTO mail_item
      (account_id, message_id, thread_id, state, from_addr, subject, received_at, created_at, updated_at)
      VALUES (:accountId, :messageId, :threadId, :state, :from, :subject, :receivedAt, :now, :now)
      ON CONFLICT DO NOTHING`
    return this.run(insert, { ...item, state, now: this.clock.now() }) === 1
  }

  has(accountId: string, messageId: string): boolean {
    return this.get(accountId, messageId) !== null
  }

  get(accountId: string, messageId: string): MailItem | null {
    return this.items(`WHERE ${ONE_ITEM}`, accountId, messageId)[0] ?? null
  }

  byApproval(approvalId: string): MailItem | null {
    return this.items('WHERE approval_id = ?', approvalId)[0] ?? null
  }

  /** Newest first. */
  list(state?: MailState): MailItem[] {
    return state ? this.items(`WHERE state = ? ${NEWEST_FIRST}`, state) : this.items(NEWEST_FIRST)
  }

  /** The items in a state, oldest first. */
  waiting(state: MailState): MailItem[] {
    return this.items(`WHERE state = ? ${OLDEST_FIRST}`, state)
  }

  inThread(accountId: string, threadId: string, state: MailState): MailItem[] {
    return this.items('WHERE state = ? AND account_id = ? AND thread_id = ?', state, accountId, threadId)
  }

  /**
   * Changes the item's state and fields. Returns false, and changes nothing, if the item has left the state `from` or
   * if its draft no longer has the given version. Both states may be the same.
   */
  move(
    { accountId, messageId }: MailRef,
    from: MailState,
    to: MailState,
    patch: MailPatch = {},
    version?: number,
  ): boolean {
    const given = (Object.keys(PATCH_COLUMNS) as (keyof MailPatch)[]).filter(
      (key) => patch[key] !== undefined,
    )
    const update = `UPDATE mail_item
      SET state = :to, updated_at = :now ${given.map((key) => `, ${PATCH_COLUMNS[key]} = :${key}`).join('')}
      WHERE account_id = :accountId AND message_id = :messageId AND state = :from
        AND (:version IS NULL OR draft_version = :version)`
    const now = this.clock.now()
    return this.run(update, { ...patch, accountId, messageId, from, to, now, version: version ?? null }) === 1
  }

  /** Marks mails as new again if the last run of the engine ended while reading them. Returns their number. */
  resetReading(): number {
    return this.run(
      `UPDATE mail_item SET state = 'new', updated_at = ? WHERE state = 'reading'`,
      this.clock.now(),
    )
  }

  /** Leaves out mails that were skipped because of the daily limit. */
  countSince(accountId: string, since: number): number {
    const count = `SELECT count(*) AS n FROM mail_item WHERE account_id = ? AND created_at >= ? AND state != 'capped'`
    return this.all<{ n: number }>(count, accountId, since)[0]?.n ?? 0
  }

  /** Oldest first. */
  unnotified(state: MailState): MailItem[] {
    return this.items(`WHERE state = ? AND notified_at IS NULL ${OLDEST_FIRST}`, state)
  }

  markNotified({ accountId, messageId }: MailRef): void {
    this.run(`UPDATE mail_item SET notified_at = ? WHERE ${ONE_ITEM}`, this.clock.now(), accountId, messageId)
  }

  account(accountId: string): MailAutopilotAccount {
    return this.accounts('WHERE account_id = ?', accountId)[0] ?? { accountId, ...UNSET_ACCOUNT }
  }

  enabledAccounts(): MailAutopilotAccount[] {
    return this.accounts('WHERE enabled = 1 ORDER BY account_id')
  }

  /** Switches the autopilot off for all accounts without telling Gmail, where they stay with the other PC. */
  leaveAccountsTo(otherPc: string): void {
    const update = `UPDATE mail_account SET enabled = 0, history_id = NULL, owner_label_id = NULL, enabled_at = NULL,
      other_pc = ?, updated_at = ? WHERE enabled = 1`
    this.run(update, otherPc, this.clock.now())
  }

  /** Updates only the given fields, so that a slow Gmail request does not overwrite newer changes of the others. */
  saveAccount(change: Partial<MailAutopilotAccount> & { accountId: string }): void {
    const account = { ...this.account(change.accountId), ...change }
    const replace = `INSERT OR REPLACE INTO mail_account (account_id, enabled, daily_cap, tone, history_id,
      owner_label_id, other_pc, capped_day, capped_count, enabled_at, updated_at)
      VALUES (:accountId, :enabled, :dailyCap, :tone, :historyId, :ownerLabelId, :otherPc, :cappedDay, :cappedCount,
      :enabledAt, :now)`
    this.run(replace, { ...account, enabled: Number(account.enabled), now: this.clock.now() })
  }

  advanceHistory(accountId: string, from: string, to: string): boolean {
    const update = `UPDATE mail_account SET history_id = ?, updated_at = ?
      WHERE account_id = ? AND enabled = 1 AND history_id = ?`
    return this.run(update, to, this.clock.now(), accountId, from) === 1
  }

  private items(clauses: string, ...params: unknown[]): MailItem[] {
    const rows = this.all<MailItem>(`${ITEMS} ${clauses}`, ...params)
    return rows.map((row) => ({ ...row, category: mailCategoryOf(row.category) }))
  }

  private accounts(clauses: string, ...params: unknown[]): MailAutopilotAccount[] {
    type Row = Omit<MailAutopilotAccount, 'enabled'> & { enabled: number }
    return this.all<Row>(`${ACCOUNTS} ${clauses}`, ...params).map((row) => ({
      ...row,
      enabled: row.enabled === 1,
    }))
  }

  private all<Row>(sql: string, ...params: unknown[]): Row[] {
    return this.prepared(sql).all(...params) as Row[]
  }

  private run(sql: string, ...params: unknown[]): number {
    return this.prepared(sql).run(...params).changes
  }

  private prepared(sql: string): Statement {
    const statement = this.statements.get(sql) ?? this.db.prepare(sql)
    this.statements.set(sql, statement)
    return statement
  }
}
