import type { ProviderId } from '@pelmoria/contract'
import type { Db } from '../../core'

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
}

interface NewSession {
  key: string
  kind: string
  cwd: string
  workflowMode: number
  codeMode: number
  codeModeAuto: number
}

/** What moves along when a conversation's history is put aside. */
const HISTORY_TABLES = ['messages', 'turns', 'subagents', 'workflows', 'image_spend']

export const sessionRows = (db: Db) => {
  const get = db.prepare<[string], SessionRow>('SELECT * FROM sessions WHERE key = ?')
  const insert = db.prepare<[NewSession], SessionRow>(
    `INSERT INTO sessions (key, kind, cwd, workflow_mode, code_mode, code_mode_auto)
     VALUES (@key, @kind, @cwd, @workflowMode, @codeMode, @codeModeAuto) RETURNING *`,
  )
  const touch = db.prepare<[number, string | null, string]>(
    'UPDATE sessions SET updated_at = ?, title = ? WHERE key = ?',
  )
  const setTitle = db.prepare<[string | null, string]>('UPDATE sessions SET title = ? WHERE key = ?')
  const setArchived = db.prepare<[number | null, string]>('UPDATE sessions SET archived_at = ? WHERE key = ?')
  const setProviderSession = db.prepare<[string | null, string]>(
    'UPDATE sessions SET provider_session_id = ?, code_mode_active = NULL WHERE key = ?',
  )

  return {
    get(key: string): SessionRow | null {
      return get.get(key) ?? null
    },
    add(session: NewSession): SessionRow {
      return insert.get(session) as SessionRow
    },
    touch(key: string, updatedAt: number, title: string | null): void {
      touch.run(updatedAt, title, key)
    },
    setTitle(key: string, title: string | null): void {
      setTitle.run(title, key)
    },
    setArchived(key: string, at: number | null): void {
      setArchived.run(at, key)
    },
    /** What was known of the earlier agent session no longer holds. */
    setProviderSession(key: string, id: string | null): void {
      setProviderSession.run(id, key)
    },
    /** Moves the whole history to a key of its own and leaves the conversation without an agent session. */
    moveHistory(key: string, archiveKey: string): void {
      db.prepare(
        `INSERT INTO sessions (key, kind, cwd, provider_session_id, account_id, updated_at)
         SELECT ?, kind || '-old', cwd, provider_session_id, account_id, updated_at FROM sessions WHERE key = ?`,
      ).run(archiveKey, key)
      for (const table of HISTORY_TABLES) {
        db.prepare(`UPDATE ${table} SET session_key = ? WHERE session_key = ?`).run(archiveKey, key)
      }
      db.prepare('UPDATE sessions SET provider_session_id = NULL, workflow_auto_on = 0 WHERE key = ?').run(
        key,
      )
    },
  }
}
