/*
 * Prepares its statements once, then runs them all for each list of keys and puts the rows into
 * maps and a set. The result has the shape of `SessionTables`: some read methods become lookups in
 * that snapshot, and the rest still reach the database. Later writes do not show in the replaced
 * lookups, so the result has to be built anew after a change.
 */
import { addToGroup } from '@pelmoria/contract'
import type { Db } from '../../core'
import type { SubagentRow, WorkflowRow } from './background-rows'
import type { Handoff } from './handoff-rows'
import type { SessionTables } from './index'
import type { SessionRow } from './session-rows'
import type { Thread } from './thread-rows'

type Keyed<Row> = Row & { sessionKey: string }

/**
 * For the views of many conversations: reads their rows with one statement for each table, instead of several for each
 * view. Returns tables that answer from these rows.
 */
export const readTogether = (db: Db, tables: SessionTables) => {
  // The keys arrive as one JSON array, so the same prepared statement serves a list of any length.
  // The three arguments become part of the SQL and must be constants from the code.
  const prepareRows = <Row>(columns: string, table: string, key: string) =>
    db.prepare<[string], Keyed<Row>>(
      `SELECT ${key} AS sessionKey, ${columns} FROM ${table}
       WHERE ${key} IN (SELECT value FROM json_each(?)) ORDER BY ${table}.rowid`,
    )
  // The row type is only asserted, so a field added to `SessionRow` must be added to this list
  // too.
  const sessions = prepareRows<SessionRow>(
    `provider, provider_session_id, provider_model, account_id, project_id, title, updated_at, archived_at,
     workflow_mode, workflow_auto_on, code_mode, code_mode_auto, code_mode_active, beta, handoff_note,
     handoff_autostart`,
    'sessions',
    'key',
  )
  // `raw` returns each row as an array, so the pairs can go straight into a Map. A key without
  // messages gets null.
  const firstMessages = db
    .prepare<[string], [string, number | null]>(
      'SELECT value, (SELECT min(ts) FROM messages WHERE session_key = value) FROM json_each(?)',
    )
    .raw()
  // For a key without turns the subquery gives NULL, the comparison is not true, and the key is
  // left out.
  const failed = db
    .prepare<[string], string>(
      `SELECT value FROM json_each(?) WHERE 'failed' =
         (SELECT status FROM turns WHERE session_key = value ORDER BY started_at DESC, rowid DESC LIMIT 1)`,
    )
    .pluck()
  const subagents = prepareRows<SubagentRow>('*', 'subagents', 'session_key')
  const workflows = prepareRows<WorkflowRow>('*', 'workflows', 'session_key')
  const handoffs = prepareRows<Handoff>('status, to_key AS toKey', 'handoffs', 'from_key')
  const threads = prepareRows<Thread>(
    'id, session_key AS key, coordinator, project_id AS projectId, title, removed_at AS removedAt',
    'coordinator_threads',
    'session_key',
  )

  return (keys: readonly string[]): SessionTables => {
    const list = JSON.stringify(keys)
    const known = {
      sessions: byKey(sessions.all(list)),
      firstMessages: new Map(firstMessages.all(list)),
      failed: new Set(failed.all(list)),
      subagents: grouped(subagents.all(list)),
      workflows: grouped(workflows.all(list)),
      handoffs: byKey(handoffs.all(list)),
      threads: byKey(threads.all(list)),
    }
    // Only `sessions.get` falls back to the database for a key outside `keys`. The other replaced
    // methods answer null, false or an empty list, so every key that will be asked about has to be
    // listed.
    return {
      ...tables,
      sessions: { ...tables.sessions, get: (key) => known.sessions.get(key) ?? tables.sessions.get(key) },
      messages: { ...tables.messages, firstAt: (key) => known.firstMessages.get(key) ?? null },
      turns: { ...tables.turns, latestFailed: (key) => known.failed.has(key) },
      background: {
        ...tables.background,
        subagents: (key) => known.subagents.get(key) ?? [],
        workflows: (key) => known.workflows.get(key) ?? [],
      },
      handoffs: { ...tables.handoffs, get: (key) => known.handoffs.get(key) ?? null },
      threads: { ...tables.threads, of: (key) => known.threads.get(key) ?? null },
    }
  }
}

const byKey = <Row>(rows: readonly Keyed<Row>[]) => new Map(rows.map((row) => [row.sessionKey, row]))

/** Groups the rows by conversation, earliest first. */
const grouped = <Row extends { started_at: number }>(rows: readonly Keyed<Row>[]) => {
  const groups = new Map<string, Keyed<Row>[]>()
  // The sort is stable and the rows arrive by rowid, so tasks with equal start times keep the
  // order of the single-conversation queries.
  for (const row of rows.toSorted((a, b) => a.started_at - b.started_at)) {
    addToGroup(groups, row.sessionKey, row)
  }
  return groups
}
