import type { EndedTurnStatus } from '@pelmoria/contract'
import type { Statements } from '../../core'

/** A conversation that works for another one, its coordinator. */
export interface Thread {
  id: string
  key: string
  /** Null when the coordinator was removed. */
  coordinator: string | null
  projectId: string
  title: string
  /** The name of the origin for which it was begun; null for one that is older than this column. */
  origin: string | null
  removedAt: number | null
}

export const threadRows = (db: Statements) => {
  const columns = `SELECT id, session_key AS key, coordinator, project_id AS projectId, title, origin,
    removed_at AS removedAt FROM coordinator_threads`
  const of = db.prepare<[string], Thread>(`${columns} WHERE session_key = ?`)
  const openedBy = db.prepare<[string], Thread>(`${columns} WHERE coordinator = ? ORDER BY created_at, rowid`)
  const lastReport = db.prepare<[string], { status: EndedTurnStatus; at: number }>(
    `SELECT status, ended_at AS at FROM coordinator_reports WHERE thread = ?
     ORDER BY ended_at DESC, rowid DESC LIMIT 1`,
  )

  return {
    /** The thread that works in the conversation with this key. */
    of: (key: string): Thread | null => of.get(key) ?? null,
    /** All threads of a coordinator, removed ones included, oldest first. */
    openedBy: (coordinator: string): Thread[] => openedBy.all(coordinator),
    lastReport: (id: string) => lastReport.get(id) ?? null,
  }
}
