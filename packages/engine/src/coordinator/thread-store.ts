/*
 * Stores which conversations are threads of which coordinator, and the reports on how their turns
 * ended. A report starts unread, is found through its thread's coordinator, and is marked read per
 * thread. Statements are prepared once when the store is made, except those for removing a project
 * and for finding unreported work. Removal differs by role: a thread's own conversation going away
 * only stamps its row, while a coordinator going away deletes its threads' reports and clears the
 * link. Origins are stored as names and turned back into values on the way out.
 */
import { randomUUID } from 'node:crypto'
import type { EndedTurnStatus } from '@pelmoria/contract'
import { originFromName, originName, type TurnOrigin } from '../approvals'
import type { Core } from '../core'
import type { NamedThread } from './texts'

export interface ThreadRow extends NamedThread {
  /** Null once the coordinator is removed. */
  coordinator: string | null
  /**
   * Session key of the conversation the thread runs in; messages and turns are matched to the
   * thread by it.
   */
  key: string
  projectId: string
  /**
   * Time at which the thread's conversation was removed, null while it exists. The row itself
   * stays, so the coordinator can still list it.
   */
  removedAt: number | null
}

interface Report {
  thread: string
  turnId: string
  status: EndedTurnStatus
  answer: string | null
  origin: TurnOrigin
}

/**
 * A report as the database holds it, with the origin as a name; withOrigin turns it back.
 */
type StoredReport = Omit<Report, 'origin'> & { origin: string | null }

const THREADS = `SELECT id, coordinator, session_key AS key, project_id AS projectId, title,
  removed_at AS removedAt FROM coordinator_threads`
/**
 * Needs the threads table under the alias t. A removed thread or one without a coordinator has
 * nobody to report to, so it is left out.
 */
const LIVE = 't.removed_at IS NULL AND t.coordinator IS NOT NULL'
/**
 * The argument is put into the SQL as it stands, so it must be a column expression such as m.id
 * and not a value.
 */
const hasReport = (id: string) =>
  `EXISTS (SELECT 1 FROM coordinator_reports r WHERE r.thread = t.id AND r.turn_id = ${id})`
/**
 * Needs the aliases m and t. The kind in the message's meta tells a coordinator's task from what
 * the person typed in the same conversation.
 */
const IS_TASK = `m.session_key = t.session_key AND m.role = 'user' AND json_extract(m.meta, '$.kind') = 'thread'`

/**
 * Finds the work without a report, wherever the process ended: a thread that never got its task, a task that never
 * began (a turn has the id of its message), a turn that was cut, and one that ended just before its report was stored.
 */
const UNREPORTED = `
  SELECT t.id AS thread, t.id AS turnId, 'interrupted' AS status, NULL AS answer, 'coordinated' AS origin,
         t.created_at AS at, 0 AS begun
  FROM coordinator_threads t
  WHERE ${LIVE} AND NOT EXISTS (SELECT 1 FROM coordinator_reports r WHERE r.thread = t.id)
    AND NOT EXISTS (SELECT 1 FROM messages m WHERE ${IS_TASK})
  UNION ALL
  SELECT t.id, m.id, 'interrupted', NULL, 'coordinated', m.ts, 0
  FROM coordinator_threads t CROSS JOIN messages m
  WHERE ${LIVE} AND ${IS_TASK} AND NOT EXISTS (SELECT 1 FROM turns WHERE id = m.id) AND NOT ${hasReport('m.id')}
  UNION ALL
  SELECT t.id, u.id, iif(u.status = 'running', 'interrupted', u.status),
         (SELECT text FROM messages WHERE session_key = t.session_key AND role = 'assistant'
            AND ts BETWEEN u.started_at AND u.ended_at ORDER BY ts DESC, rowid DESC LIMIT 1),
         u.origin, u.started_at, 1
  FROM coordinator_threads t CROSS JOIN turns u
  WHERE ${LIVE} AND u.session_key = t.session_key AND u.tag = 'thread:' || t.id AND NOT ${hasReport('u.id')}
  ORDER BY begun DESC, at`

/**
 * The first 12 hex digits of a UUID lie before its version digit, so all 48 bits are random.
 */
export const shortId = (): string => randomUUID().replaceAll('-', '').slice(0, 12)

/** The threads and their reports. */
export const threadStore = ({ db, writes, clock }: Pick<Core, 'db' | 'writes' | 'clock'>) => {
  const byId = db.prepare<[string], ThreadRow>(`${THREADS} WHERE id = ?`)
  const byConversation = db.prepare<[string], ThreadRow>(`${THREADS} WHERE session_key = ?`)
  const ofCoordinator = db.prepare<[string], ThreadRow>(
    `${THREADS} WHERE coordinator = ? ORDER BY created_at, rowid`,
  )
  const insert = db.prepare<[Omit<ThreadRow, 'removedAt'> & { origin: string; at: number }]>(
    `INSERT INTO coordinator_threads (id, coordinator, session_key, project_id, title, origin, created_at)
     VALUES (@id, @coordinator, @key, @projectId, @title, @origin, @at)`,
  )
  const insertReport = writes.prepare<[StoredReport & { id: string; at: number }]>(
    `INSERT INTO coordinator_reports (id, thread, turn_id, status, answer, origin, ended_at)
     VALUES (@id, @thread, @turnId, @status, @answer, @origin, @at)`,
  )
  // Two reports can be stored in the same millisecond; the rowid then decides that the later one
  // is the latest.
  const latestReport = db.prepare<
    [string],
    Pick<StoredReport, 'status' | 'answer' | 'origin'> & { endedAt: number }
  >(
    `SELECT status, answer, origin, ended_at AS endedAt FROM coordinator_reports WHERE thread = ?
     ORDER BY ended_at DESC, rowid DESC LIMIT 1`,
  )
  const unreadCount = db
    .prepare<[string], number>(
      'SELECT count(*) FROM coordinator_reports WHERE thread = ? AND read_at IS NULL',
    )
    .pluck()
  const unreadAnswers = db
    .prepare<[string], string | null>(
      `SELECT answer FROM coordinator_reports WHERE thread = ? AND read_at IS NULL
       ORDER BY ended_at DESC, rowid DESC`,
    )
    .pluck()
  const markRead = db.prepare<[number, string]>(
    'UPDATE coordinator_reports SET read_at = ? WHERE thread = ? AND read_at IS NULL',
  )
  const unreadFrom =
    'FROM coordinator_threads t JOIN coordinator_reports r ON r.thread = t.id AND r.read_at IS NULL'
  // Two unread reports of one origin and one of another give two rows for the thread. Each row is
  // placed by the oldest report in its group, with the rowid settling equal times.
  const unread = db.prepare<[string], NamedThread & { origin: string }>(
    `SELECT t.id, t.title, r.origin ${unreadFrom} WHERE t.coordinator = ?
     GROUP BY t.id, r.origin ORDER BY min(r.ended_at), min(r.rowid)`,
  )
  // Leaves out removed threads, which the statement above does not: a coordinator whose unread
  // reports all come from removed threads is missing here.
  const withUnread = db
    .prepare<[], string>(`SELECT DISTINCT t.coordinator ${unreadFrom} WHERE ${LIVE}`)
    .pluck()
  const move = writes.prepare<[string, string]>(
    'UPDATE coordinator_threads SET coordinator = ? WHERE coordinator = ?',
  )
  // The check for null keeps the first removal time if the same conversation is removed again.
  const markRemoved = db.prepare<[number, string]>(
    'UPDATE coordinator_threads SET removed_at = ? WHERE session_key = ? AND removed_at IS NULL',
  )
  const deleteReports = (where: string) =>
    db.prepare<[string]>(
      `DELETE FROM coordinator_reports WHERE thread IN (SELECT id FROM coordinator_threads WHERE ${where})`,
    )
  // The order matters: once the coordinator is null, a condition on that column no longer finds
  // the threads, and their reports would stay behind.
  const orphanStatements = (where: string) => [
    deleteReports(where),
    db.prepare<[string]>(`UPDATE coordinator_threads SET coordinator = NULL WHERE ${where}`),
  ]

  return {
    get: (id: string): ThreadRow | undefined => byId.get(id),
    ofConversation: (key: string): ThreadRow | undefined => byConversation.get(key),
    /** All threads of the coordinator, oldest first. Includes those whose conversation was removed. */
    of: (coordinator: string): ThreadRow[] => ofCoordinator.all(coordinator),
    // The row returned is built from the input and not read back, so it must keep the same fields
    // as the insert.
    add(thread: Omit<ThreadRow, 'id' | 'removedAt'>, origin: TurnOrigin): ThreadRow {
      const id = `th_${shortId()}`
      insert.run({ ...thread, id, origin: originName(origin), at: clock.now() })
      return { ...thread, id, removedAt: null }
    },
    addReport(report: Report): void {
      // The spread comes first so that the fields after it win. The time stored as the end is the
      // moment of storing, not the turn's own end.
      insertReport.run({ ...report, origin: originName(report.origin), id: randomUUID(), at: clock.now() })
    },
    latestReport(id: string) {
      const report = latestReport.get(id)
      return report && withOrigin(report)
    },
    /** The answers in the thread's unread reports, newest first. */
    unreadAnswers: (id: string): (string | null)[] => unreadAnswers.all(id),
    unreadCount: (id: string): number => unreadCount.get(id) ?? 0,
    markRead(id: string): void {
      markRead.run(clock.now(), id)
    },
    /** The threads with unread reports, oldest report first. A thread is listed once for each origin of its reports. */
    unread: (coordinator: string) => unread.all(coordinator).map(withOrigin),
    coordinatorsWithUnread: (): string[] => withUnread.all(),
    // Gives work whose turn had started first, then tasks that never began, each by time. A turn
    // still marked running comes out as interrupted. Nothing is stored here, so the same work
    // comes back until addReport has saved its turnId; for a thread that never got a task, that is
    // the thread's own id.
    unreported: (): Report[] => db.prepare<[], StoredReport>(UNREPORTED).all().map(withOrigin),
    // Unread reports move along, since they are found through the thread. The statement binds the
    // new coordinator first, hence the swapped arguments.
    move(from: string, to: string): void {
      move.run(to, from)
    },
    removeConversation(key: string): void {
      // The key may belong to a thread, to a coordinator or to neither, so both cases run in one
      // transaction; a statement that matches no row changes nothing.
      writes.atomicallyNow(() => {
        markRemoved.run(clock.now(), key)
        for (const statement of orphanStatements('coordinator = ?')) statement.run(key)
      })
    },
    /**
     * Deletes the project's threads. Those of a coordinator in another project stay, since it gets a report when their
     * conversations are removed.
     */
    removeProject(projectId: string): void {
      // A thread without a coordinator, or whose coordinator has no session row, also counts as
      // the project's own. The rows in sessions must still be there when this runs, or
      // coordinators in other projects are not recognised.
      const own = `project_id = ? AND NOT EXISTS (
        SELECT 1 FROM sessions s
        WHERE s.key = coordinator_threads.coordinator AND s.project_id <> coordinator_threads.project_id)`
      // Reports go before their threads, because they are found through the thread rows. The last
      // two handle threads in other projects that were opened from this one: they lose their
      // reports and their coordinator but stay.
      const statements = [
        deleteReports(own),
        db.prepare<[string]>(`DELETE FROM coordinator_threads WHERE ${own}`),
        ...orphanStatements('coordinator IN (SELECT key FROM sessions WHERE project_id = ?)'),
      ]
      // Each condition has exactly one placeholder, so the same single argument fits all the
      // statements, which run in array order.
      writes.atomicallyNow(() => statements.map((statement) => statement.run(projectId)))
    },
  }
}

const withOrigin = <Row extends { origin: string | null }>({ origin, ...row }: Row) => ({
  ...row,
  origin: originFromName(origin),
})

export type ThreadStore = ReturnType<typeof threadStore>
