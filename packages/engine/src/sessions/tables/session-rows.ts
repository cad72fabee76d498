/*
 * Reads, creates and updates rows of `sessions`, and can split a conversation's past off under a
 * second key. Fixed lookups are prepared up front, while updates are built from the given column
 * names and cached by their SQL. After a split the original row remains, so the conversation can
 * go on under its old key.
 */
import type { ProviderId } from '@pelmoria/contract'
import type { Statement } from 'better-sqlite3'
import type { Statements } from '../../core'
import { FORGET_JOBS } from './job-rows'

/**
 * Field names must equal the column names, because `update` builds its SQL from them.
 */
export interface SessionRow {
  provider: ProviderId
  provider_session_id: string | null
  provider_model: string | null
  account_id: string | null
  project_id: string | null
  title: string | null
  updated_at: number | null
  archived_at: number | null
  workflow_mode: number
  workflow_auto_on: number
  code_mode: number
  code_mode_auto: number
  code_mode_active: number | null
  beta: number
  handoff_note: string | null
  handoff_autostart: number | null
}

interface NewSession extends Pick<SessionRow, 'workflow_mode' | 'code_mode' | 'code_mode_auto'> {
  key: string
  kind: string
  cwd: string
}

/** Tables whose rows move with a conversation's history to another key. */
const HISTORY_TABLES = ['messages', 'turns', 'subagents', 'workflows', 'image_spend']

export const sessionRows = (db: Statements) => {
  const get = db.prepare<[string], SessionRow>('SELECT * FROM sessions WHERE key = ?')
  const insert = db.prepare<[NewSession], SessionRow>(
    `INSERT INTO sessions (key, kind, cwd, workflow_mode, code_mode, code_mode_auto)
     VALUES (@key, @kind, @cwd, @workflow_mode, @code_mode, @code_mode_auto) RETURNING *`,
  )
  /** The statements of `update`, by their SQL. */
  const updates = new Map<string, Statement<[object]>>()
  const anyOfKind = db.prepare<[string], number>('SELECT 1 FROM sessions WHERE kind = ? LIMIT 1').pluck()

  return {
    get(key: string): SessionRow | null {
      return get.get(key) ?? null
    },
    // RETURNING hands back the stored row, including the defaults of columns that the insert does
    // not name.
    add(session: NewSession): SessionRow {
      return insert.get(session) as SessionRow
    },
    /** Stores these columns of a conversation. */
    update(key: string, columns: Partial<SessionRow>): void {
      const changes = Object.keys(columns).map((name) => `${name} = @${name}`)
      const sql = `UPDATE sessions SET ${changes.join(', ')} WHERE key = @key`
      const statement = updates.get(sql) ?? db.prepare<[object]>(sql)
      updates.set(sql, statement)
      statement.run({ key, ...columns })
    },
    anyOfKind(kind: string): boolean {
      return anyOfKind.get(kind) !== undefined
    },
    /** Moves the whole history to another key and drops the agent session. */
    moveHistory(key: string, archiveKey: string): void {
      // This copy must come before the last step, which clears the `provider_session_id` it takes
      // over. The suffix turns a kind `x` into `x-old`, so lookups by the plain kind skip the
      // archive.
      db.prepare(
        `INSERT INTO sessions (key, kind, cwd, provider_session_id, account_id, updated_at)
         SELECT ?, kind || '-old', cwd, provider_session_id, account_id, updated_at FROM sessions WHERE key = ?`,
      ).run(archiveKey, key)
      // Scheduled jobs are deleted and do not move to the archive.
      db.prepare(FORGET_JOBS).run(key)
      // Tables outside the list, such as `held_messages`, keep the old key.
      for (const table of HISTORY_TABLES) {
        db.prepare(`UPDATE ${table} SET session_key = ? WHERE session_key = ?`).run(archiveKey, key)
      }
      db.prepare('UPDATE sessions SET provider_session_id = NULL, workflow_auto_on = 0 WHERE key = ?').run(
        key,
      )
    },
  }
}
