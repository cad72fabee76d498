import type { ProviderId } from '@pelmoria/contract'
import type { Statements } from '../../core'
import { FORGET_JOBS } from './job-rows'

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

interface CodeColumns {
  codeMode: number
  codeModeAuto: number
}

interface ModeColumns extends CodeColumns {
  workflowMode: number
}

interface NewSession extends ModeColumns {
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
     VALUES (@key, @kind, @cwd, @workflowMode, @codeMode, @codeModeAuto) RETURNING *`,
  )
  const setUpdatedAt = db.prepare<[number, string | null, string]>(
    'UPDATE sessions SET updated_at = ?, title = ? WHERE key = ?',
  )
  const setTitle = db.prepare<[string | null, string]>('UPDATE sessions SET title = ? WHERE key = ?')
  const setArchived = db.prepare<[number | null, string]>('UPDATE sessions SET archived_at = ? WHERE key = ?')
  const setAccount = db.prepare<[string | null, string]>('UPDATE sessions SET account_id = ? WHERE key = ?')
  const setModel = db.prepare<[string | null, string]>('UPDATE sessions SET provider_model = ? WHERE key = ?')
  const setProvider = db.prepare<[{ key: string; provider: ProviderId } & ModeColumns]>(
    `UPDATE sessions SET provider = @provider, workflow_mode = @workflowMode, workflow_auto_on = 0,
       code_mode = @codeMode, code_mode_auto = @codeModeAuto, code_mode_active = NULL WHERE key = @key`,
  )
  const setWorkflow = db.prepare<[number, number, string]>(
    'UPDATE sessions SET workflow_mode = ?, workflow_auto_on = ? WHERE key = ?',
  )
  const setCode = db.prepare<[{ key: string } & CodeColumns]>(
    `UPDATE sessions SET code_mode = @codeMode, code_mode_auto = @codeModeAuto, code_mode_active = NULL
     WHERE key = @key`,
  )
  const setCodeActive = db.prepare<[number, string]>('UPDATE sessions SET code_mode_active = ? WHERE key = ?')
  const setBeta = db.prepare<[number, string]>('UPDATE sessions SET beta = ? WHERE key = ?')
  const setHandoffNote = db.prepare<[string | null, number | null, string]>(
    'UPDATE sessions SET handoff_note = ?, handoff_autostart = ? WHERE key = ?',
  )
  const setProviderSession = db.prepare<[string | null, string]>(
    'UPDATE sessions SET provider_session_id = ?, code_mode_active = NULL WHERE key = ?',
  )

  const anyOfKind = db.prepare<[string], number>('SELECT 1 FROM sessions WHERE kind = ? LIMIT 1').pluck()

  return {
    get(key: string): SessionRow | null {
      return get.get(key) ?? null
    },
    add(session: NewSession): SessionRow {
      return insert.get(session) as SessionRow
    },
    setUpdatedAtAndTitle(key: string, updatedAt: number, title: string | null): void {
      setUpdatedAt.run(updatedAt, title, key)
    },
    setTitle(key: string, title: string | null): void {
      setTitle.run(title, key)
    },
    setArchived(key: string, at: number | null): void {
      setArchived.run(at, key)
    },
    setAccount(key: string, id: string | null): void {
      setAccount.run(id, key)
    },
    setModel(key: string, model: string | null): void {
      setModel.run(model, key)
    },
    /** Stores the provider and resets the modes. */
    setProvider(key: string, provider: ProviderId, modes: ModeColumns): void {
      setProvider.run({ key, provider, ...modes })
    },
    setWorkflow(key: string, mode: number, autoOn: boolean): void {
      setWorkflow.run(mode, Number(autoOn), key)
    },
    /** Stores the code mode, and resets whether the agent really runs in it. */
    setCode(key: string, columns: CodeColumns): void {
      setCode.run({ key, ...columns })
    },
    setCodeActive(key: string, active: boolean): void {
      setCodeActive.run(Number(active), key)
    },
    setBeta(key: string, on: boolean): void {
      setBeta.run(Number(on), key)
    },
    /**
     * Stores the note of an earlier conversation for the agent. With `startsNow` the agent starts the first turn by
     * itself.
     */
    setHandoffNote(key: string, note: string | null, startsNow: boolean): void {
      setHandoffNote.run(note, startsNow ? 1 : null, key)
    },
    /** Stores the agent session's id, and forgets whether the old session ran in code mode. */
    setProviderSession(key: string, id: string | null): void {
      setProviderSession.run(id, key)
    },
    anyOfKind(kind: string): boolean {
      return anyOfKind.get(kind) !== undefined
    },
    /** Moves the whole history to another key and drops the agent session. */
    moveHistory(key: string, archiveKey: string): void {
      db.prepare(
        `INSERT INTO sessions (key, kind, cwd, provider_session_id, account_id, updated_at)
         SELECT ?, kind || '-old', cwd, provider_session_id, account_id, updated_at FROM sessions WHERE key = ?`,
      ).run(archiveKey, key)
      db.prepare(FORGET_JOBS).run(key)
      for (const table of HISTORY_TABLES) {
        db.prepare(`UPDATE ${table} SET session_key = ? WHERE session_key = ?`).run(archiveKey, key)
      }
      db.prepare('UPDATE sessions SET provider_session_id = NULL, workflow_auto_on = 0 WHERE key = ?').run(
        key,
      )
    },
  }
}
