import {
  type Approval,
  type DecisionGroup,
  type DecisionItem,
  type DecisionsView,
  isKeyOf,
  PM_ASK_TOOL,
  type PmSeatBrief,
  type Project,
  SNOOZES,
  type Snooze,
} from '@pelmoria/contract'
import type { ApprovalStore, AskedApproval } from '../approvals'
import { type Core, localTime } from '../core'
import { type WaitContext, waitNotice } from '../glance'
import { HOUR_MS, isOpen, type MorningDigest, morningDigest } from './morning-digest'
import { snoozeUntil } from './snooze-until'
import { DECISIONS_COPY } from './texts'

const OLD_AFTER_MS = 72 * HOUR_MS
const DECIDED = ['approved', 'edited', 'declined']

interface BoxDeps extends Pick<Core, 'db' | 'writes' | 'clock' | 'emit' | 'log'> {
  approvals: Pick<ApprovalStore, 'pendingAsked' | 'get'>
  placeOf(sessionKey: string): WaitContext
  projects(): Pick<Project, 'id' | 'name'>[]
  seat(projectId: string): PmSeatBrief | null
  /** Informs the project manager that the person has set its question aside, or has taken that back. */
  aside(approvalId: string, on: boolean): void
  /** Whether the project's manager runs on another PC. */
  pmElsewhere(projectId: string): boolean
}

interface StateRow {
  key: string
  snoozeUntil: number | null
  dismissedAt: number | null
  nudgedAt: number | null
  nudges: number
}

const keyOf = (approvalId: string): string => `approval:${approvalId}`

/** Every approval that waits for the person, with its snooze and the number of reminders. */
export class DecisionBox {
  private readonly statements

  constructor(private readonly deps: BoxDeps) {
    const { db, writes } = deps
    const rows = `SELECT item_key AS key, snooze_until AS snoozeUntil, dismissed_at AS dismissedAt,
      last_nudged_at AS nudgedAt, nudge_count AS nudges FROM nudge_state`
    const upsert = (column: string) =>
      db.prepare<[string, number | null]>(
        `INSERT INTO nudge_state (item_key, ${column}) VALUES (?, ?)
         ON CONFLICT (item_key) DO UPDATE SET ${column} = excluded.${column}`,
      )
    this.statements = {
      keys: db.prepare<[], string>('SELECT item_key FROM nudge_state').pluck(),
      get: db.prepare<[string], StateRow>(`${rows} WHERE item_key = ?`),
      remove: writes.prepare<[string]>('DELETE FROM nudge_state WHERE item_key = ?'),
      snooze: upsert('snooze_until'),
      dismiss: upsert('dismissed_at'),
      nudged: writes.prepare<[string, number]>(
        `INSERT INTO nudge_state (item_key, last_nudged_at, nudge_count) VALUES (?, ?, 1)
         ON CONFLICT (item_key) DO UPDATE SET last_nudged_at = excluded.last_nudged_at, nudge_count = nudge_count + 1`,
      ),
      times: db.prepare<[string], { createdAt: number; decidedAt: number | null }>(
        'SELECT created_at AS createdAt, decided_at AS decidedAt FROM approvals WHERE id = ?',
      ),
      handled: db
        .prepare<[...string[], number, number], number>(
          'SELECT count(*) FROM approvals WHERE status IN (?, ?, ?) AND decided_at >= ? AND decided_at < ?',
        )
        .pluck(),
    }
  }

  view(): DecisionsView {
    const { clock, placeOf, projects, seat, pmElsewhere } = this.deps
    const at = clock.now()
    const listed = new Map(projects().map(({ id, name }) => [id, emptyGroup('project', name, id)]))
    const zun = emptyGroup('zun', DECISIONS_COPY.zun)
    const room = emptyGroup('room', DECISIONS_COPY.room)
    const other = emptyGroup('other', DECISIONS_COPY.other)
    const groupOf = (key: string, projectId: string | null): DecisionGroup => {
      if (isKeyOf('zun', key)) return zun
      return isKeyOf('room', key) ? room : (listed.get(projectId ?? '') ?? other)
    }
    for (const asked of this.pending()) {
      const place = placeOf(asked.approval.sessionKey)
      groupOf(asked.approval.sessionKey, place.projectId).items.push(this.itemOf(asked, place, at))
    }
    const groups = [...listed.values(), zun, room, other].filter(({ items }) => items.length > 0)
    for (const one of groups) {
      if (one.projectId !== null && !pmElsewhere(one.projectId)) one.pm = seat(one.projectId)
    }
    return {
      groups,
      open: groups.flatMap(({ items }) => items).filter(isOpen).length,
      snooze: SNOOZES.filter((choice) => snoozeUntil(choice, at) !== null),
      at,
    }
  }

  /**
   * The number of open decisions. Reads only the database: every project list calls this, and it must not load
   * conversations.
   */
  open(): number {
    const now = this.deps.clock.now()
    return this.pending().filter(({ approval }) => isOpen(this.stateOf(approval, now))).length
  }

  /** The open approvals that have waited this long and are the person's to answer on this PC, oldest first. */
  due(afterMs: number): AskedApproval[] {
    const now = this.deps.clock.now()
    return this.pending().filter(
      ({ approval, askedAt }) =>
        !isKeyOf('room', approval.sessionKey) &&
        now - askedAt >= afterMs &&
        isOpen(this.stateOf(approval, now)) &&
        !this.mainOnly(approval, this.deps.placeOf(approval.sessionKey).projectId),
    )
  }

  /** Counts a reminder for each of these approvals. */
  nudged(ids: readonly string[]): void {
    for (const id of ids) this.statements.nudged.run(keyOf(id), this.deps.clock.now())
  }

  /** Snoozes the approval, or ends its snooze if `choice` is null. Returns false if that is not possible. */
  snooze(id: unknown, choice: Snooze | null): boolean {
    const { clock, emit, log } = this.deps
    const approval = this.findPending(id)
    if (!approval || (choice !== null && !SNOOZES.includes(choice))) return false
    const until = choice && snoozeUntil(choice, clock.now())
    if (choice !== null && until === null) return false
    const key = keyOf(approval.id)
    this.statements.snooze.run(key, until)
    log('nudge.snoozed', null, { key, choice, until })
    emit({ type: 'nudge.changed' })
    return true
  }

  /** Sets a waiting approval aside, or takes that back. For a project manager's question, the manager is informed. */
  dismiss(id: unknown, dismissed: unknown): boolean {
    const { clock, emit, log, aside } = this.deps
    const approval = this.findPending(id)
    if (!approval || typeof dismissed !== 'boolean') return false
    const key = keyOf(approval.id)
    this.statements.dismiss.run(key, dismissed ? clock.now() : null)
    log('nudge.dismissed', null, { key, on: dismissed })
    if (approval.tool === PM_ASK_TOOL) aside(approval.id, dismissed)
    emit({ type: 'nudge.changed' })
    return true
  }

  /** Forgets a decided approval, and logs how long after a nudge the person decided it. */
  settled({ id, status, sessionKey }: Approval): void {
    const row = this.statements.get.get(keyOf(id))
    if (!row) return
    this.statements.remove.run(row.key)
    if (!DECIDED.includes(status) || row.nudgedAt === null) return
    const times = this.statements.times.get(id)
    const at = times?.decidedAt ?? this.deps.clock.now()
    this.deps.log('nudge.acted', sessionKey, {
      key: row.key,
      waited_ms: times ? at - times.createdAt : null,
      since_nudge_ms: at - row.nudgedAt,
      nudges: row.nudges,
      snoozed: row.snoozeUntil !== null,
      aside: row.dismissedAt !== null,
    })
  }

  /**
   * The content of the morning card; null if nothing waits for the person. Leaves out questions that belong to the main
   * PC.
   */
  morning(): MorningDigest | null {
    const { groups, at } = this.view()
    const here = groups.map((one) => ({
      ...one,
      items: one.items.filter(({ approval }) => !this.mainOnly(approval, one.projectId)),
    }))
    const handled = this.statements.handled.get(...DECIDED, localTime(at, -1), localTime(at, 0))
    return morningDigest(here, at, handled ?? 0)
  }

  /** Whether this is a question of a project manager that runs only on the main PC, and this PC is another one. */
  private mainOnly({ tool }: Approval, projectId: string | null): boolean {
    return tool === PM_ASK_TOOL && projectId !== null && this.deps.pmElsewhere(projectId)
  }

  /** The approvals that wait for the person. Also drops the rows of those that were closed without an event. */
  private pending(): AskedApproval[] {
    const pending = this.deps.approvals.pendingAsked()
    const kept = new Set(pending.map(({ approval }) => keyOf(approval.id)))
    for (const key of this.statements.keys.all()) if (!kept.has(key)) this.statements.remove.run(key)
    return pending
  }

  private findPending(id: unknown): Approval | null {
    const approval = typeof id === 'string' ? this.deps.approvals.get(id) : null
    return approval?.status === 'pending' ? approval : null
  }

  private stateOf({ id }: Approval, now: number): Pick<DecisionItem, 'snoozedUntil' | 'dismissedAt'> {
    const { snoozeUntil: until = null, dismissedAt = null } = this.statements.get.get(keyOf(id)) ?? {}
    return { snoozedUntil: until !== null && until > now ? until : null, dismissedAt }
  }

  private itemOf({ approval, askedAt }: AskedApproval, place: WaitContext, now: number): DecisionItem {
    const { title, body } = waitNotice(approval, place)
    const state = this.stateOf(approval, now)
    const old = isOpen(state) && now - askedAt > OLD_AFTER_MS
    return { approval, askedAt, where: { title, what: body }, ...state, old }
  }
}

const emptyGroup = (
  kind: DecisionGroup['kind'],
  name: string,
  projectId: string | null = null,
): DecisionGroup => ({
  kind,
  projectId,
  name,
  pm: null,
  items: [],
})
