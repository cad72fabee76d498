import type { ListedSession, ProviderId, TurnStatus } from '@pelmoria/contract'
import type { Db } from '../../core'
import { newModeColumns } from '../modes/mode-columns'
import { FORGET_JOBS } from '../tables/job-rows'
import { stateFromReport } from '../views/threads'

interface NewProjectSession {
  key: string
  cwd: string
  projectId: string
  provider: ProviderId
  at: number
}

interface StoredRow {
  key: string
  title: string | null
  updatedAt: number
  archivedAt: number | null
  latestTurn: TurnStatus | null
  /** The key of the conversation that continues this one. */
  next: string | null
  coordinator: string | null
  /** How the latest work for the coordinator ended. */
  report: string | null
}

/** Rows of these tables are removed with their conversation. Held messages go with `messages` (ON DELETE CASCADE). */
const OWNED_TABLES = ['messages', 'turns', 'approvals', 'subagents', 'workflows', 'session_brief']

/** Queries over all stored conversations, loaded or not. */
export const storedSessions = (db: Db) => {
  const place = db.prepare<[string], { kind: string; projectId: string | null; cwd: string }>(
    'SELECT kind, project_id AS projectId, cwd FROM sessions WHERE key = ?',
  )
  const move = db.prepare<[string, string]>(
    'UPDATE sessions SET cwd = ?, provider_session_id = NULL WHERE key = ?',
  )
  const moveProject = db.prepare<[string, string]>('UPDATE sessions SET cwd = ? WHERE project_id = ?')
  const folders = db
    .prepare<[], string>(
      'SELECT DISTINCT cwd FROM sessions WHERE archived_at IS NULL OR archived_at < updated_at',
    )
    .pluck()
  const insert = db.prepare<[NewProjectSession & ReturnType<typeof newModeColumns>]>(
    `INSERT INTO sessions
       (key, kind, cwd, project_id, updated_at, provider, workflow_mode, code_mode, code_mode_auto)
     VALUES (@key, 'project', @cwd, @projectId, @at, @provider, @workflow_mode, @code_mode, @code_mode_auto)`,
  )
  const ofProject = db
    .prepare<[string], string>(
      `SELECT key FROM sessions WHERE project_id = ? AND kind = 'project' ORDER BY updated_at DESC, rowid DESC`,
    )
    .pluck()
  const rowsOfProject = db.prepare<[string], StoredRow>(
    `SELECT s.key, s.title, updated_at AS updatedAt, iif(archived_at < 0, NULL, archived_at) AS archivedAt,
       (SELECT status FROM turns WHERE session_key = s.key ORDER BY started_at DESC, rowid DESC LIMIT 1) AS latestTurn,
       iif(h.status = 'done', h.to_key, NULL) AS next, t.coordinator,
       (SELECT status FROM coordinator_reports WHERE thread = t.id ORDER BY ended_at DESC, rowid DESC LIMIT 1) AS report
     FROM sessions s
       LEFT JOIN handoffs h ON h.from_key = s.key
       LEFT JOIN coordinator_threads t ON t.session_key = s.key AND t.removed_at IS NULL
     WHERE s.project_id = ? AND kind = 'project' ORDER BY updated_at DESC, s.rowid DESC`,
  )
  const lastActiveAt = db
    .prepare<[string], number | null>(
      `SELECT max(updated_at) FROM sessions WHERE project_id = ? AND kind = 'project'`,
    )
    .pluck()
  const cutShort = db
    .prepare<[{ since: number }], string>(
      `SELECT session_key FROM turns WHERE status = 'running'
       UNION SELECT session_key FROM subagents WHERE status = 'running' AND started_at >= @since
       UNION SELECT session_key FROM workflows WHERE status = 'running' AND started_at >= @since`,
    )
    .pluck()
  const holding = db
    .prepare<[], string>('SELECT session_key FROM held_messages GROUP BY session_key ORDER BY min(rowid)')
    .pluck()
  const dropHeld = db.prepare<[string]>('DELETE FROM held_messages WHERE session_key = ?')
  // A conversation is archived until its next message, which makes `updated_at` later than `archived_at`. A negative
  // `archived_at` is the time when the person took it out of the archive; it counts as used then.
  const idleSince = db.prepare<[number], { key: string; updatedAt: number }>(
    `SELECT key, updated_at AS updatedAt FROM sessions
     WHERE kind = 'project' AND max(updated_at, -coalesce(archived_at, 0)) < ? AND (archived_at IS NULL OR archived_at < updated_at)
       AND key NOT IN (SELECT session_key FROM held_messages)
     ORDER BY rowid`,
  )
  const endHandoffTurns = db.prepare<[number]>(
    `UPDATE turns SET status = 'interrupted', ended_at = ? WHERE status = 'running' AND (tag = 'handoff'
       OR tag = 'handoff-start' AND session_key IN (SELECT key FROM sessions WHERE handoff_note IS NOT NULL))`,
  )
  const cutHandoffs = db.prepare<[], string>(`SELECT from_key FROM handoffs WHERE status = 'writing'`).pluck()
  const owedStarts = db
    .prepare<[], string>('SELECT key FROM sessions WHERE handoff_autostart = 1 AND handoff_note IS NOT NULL')
    .pluck()
  const archive = db.prepare<[number, string]>('UPDATE sessions SET archived_at = ? WHERE key = ?')
  const coordinated = db
    .prepare<[string], number>(
      `SELECT 1 FROM coordinator_threads
       WHERE session_key = ? AND coordinator IS NOT NULL AND removed_at IS NULL`,
    )
    .pluck()
  const attachments = db
    .prepare<[{ key: string }], string>(
      `SELECT json_extract(value, '$.id') FROM messages, json_each(meta, '$.images') WHERE session_key = @key
       UNION SELECT json_extract(value, '$.id') FROM messages, json_each(meta, '$.files') WHERE session_key = @key`,
    )
    .pluck()
  const removeRows = [
    ...OWNED_TABLES.map((table) => db.prepare<[string]>(`DELETE FROM ${table} WHERE session_key = ?`)),
    db.prepare<[string]>('DELETE FROM handoffs WHERE from_key = ?'),
    db.prepare<[string]>('UPDATE handoffs SET to_key = NULL WHERE to_key = ?'),
    db.prepare<[string]>(FORGET_JOBS),
    db.prepare<[string]>('DELETE FROM sessions WHERE key = ?'),
  ]

  return {
    place: (key: string) => place.get(key),
    /** Stores the new folder and drops the agent session, whose record belongs to the old folder. */
    move: (key: string, cwd: string): void => {
      move.run(cwd, key)
    },
    moveProject: (projectId: string, cwd: string): void => {
      moveProject.run(cwd, projectId)
    },
    /** The folders of all conversations that are not archived. */
    folders: (): string[] => folders.all(),
    add: (session: NewProjectSession): void => {
      // Only Claude has modes with an "auto" setting.
      insert.run({ ...session, ...newModeColumns(session.provider === 'claude' ? 'auto' : 'off') })
    },
    /** The keys of a project's conversations, newest first. */
    ofProject: (projectId: string): string[] => ofProject.all(projectId),
    /** Like `ofProject`, with the fields that a list needs of conversations that are not loaded. */
    rowsOfProject: (projectId: string): (ListedSession & Pick<StoredRow, 'title'>)[] =>
      rowsOfProject.all(projectId).map((row) => ({
        key: row.key,
        title: row.title,
        phase: 'idle',
        updatedAt: row.updatedAt,
        archivedAt: row.archivedAt,
        lastTurnFailed: row.latestTurn === 'failed',
        handoff: row.next === null ? undefined : { state: 'done', to: row.next },
        threadOf:
          row.coordinator === null ? undefined : { key: row.coordinator, state: stateFromReport(row.report) },
      })),
    lastActiveAt: (projectId: string): number | null => lastActiveAt.get(projectId) ?? null,
    /**
     * Conversations with a turn that was running when the application ended, or with a running sub-agent or workflow
     * that had started after `since`.
     */
    cutShort: (since: number): string[] => cutShort.all({ since }),
    /** Conversations with held messages, the longest waiting first. */
    withHeldMessages: (): string[] => holding.all(),
    dropHeld: (key: string): void => {
      dropHeld.run(key)
    },
    /** Ends handoff turns that were cut off by the end of the application. Unlike other turns they are not resumed. */
    endHandoffTurns: (at: number): void => {
      endHandoffTurns.run(at)
    },
    /** Conversations whose agent was writing a handoff note. */
    interruptedHandoffs: (): string[] => cutHandoffs.all(),
    /** Conversations whose first turn, with the note of an earlier conversation, is still to start. */
    owedStarts: (): string[] => owedStarts.all(),
    idleSince: (cutoff: number) => idleSince.all(cutoff),
    archive: (key: string, at: number): void => {
      archive.run(at, key)
    },
    /** Whether the conversation works for a coordinator. */
    coordinated: (key: string): boolean => coordinated.get(key) !== undefined,
    /** Removes the conversation. Returns the ids of its messages' attachments. */
    remove: db.transaction((key: string): string[] => {
      const attached = attachments.all({ key })
      for (const statement of removeRows) statement.run(key)
      return attached
    }),
  }
}

export type StoredSessions = ReturnType<typeof storedSessions>
