import type { EndedTurnStatus } from '@pelmoria/contract'
import { originFromName, originName, PERSON, type TurnOrigin } from '../../approvals'
import type { Statements } from '../../core'

interface StoredTurn {
  id: string
  tag: string | null
  network: TurnOrigin
}

export interface TurnTimes {
  id: string
  status: EndedTurnStatus | 'running'
  startedAt: number
  endedAt: number | null
}

export const turnRows = (db: Statements) => {
  // A turn may end before the agent has read its message. That message then starts the turn with the same id again.
  const begin = db.prepare<[string, string, number, string, string | null]>(
    `INSERT INTO turns (id, session_key, status, started_at, origin, tag) VALUES (?, ?, 'running', ?, ?, ?)
     ON CONFLICT (id) DO UPDATE
       SET status = 'running', started_at = excluded.started_at, ended_at = NULL, origin = excluded.origin,
           switch_count = 0`,
  )
  const end = db.prepare<[EndedTurnStatus, number, string]>(
    'UPDATE turns SET status = ?, ended_at = ? WHERE id = ?',
  )
  const setSwitchCount = db.prepare<[number, string]>('UPDATE turns SET switch_count = ? WHERE id = ?')
  const setOrigin = db.prepare<[string, string]>('UPDATE turns SET origin = ? WHERE id = ?')
  const noteOrigin = db
    .prepare<[string], string | null>(
      `SELECT origin FROM turns WHERE session_key = ? AND tag = 'handoff' ORDER BY started_at DESC LIMIT 1`,
    )
    .pluck()
  const setRefused = db.prepare<[string]>("UPDATE turns SET tag = 'refused' WHERE id = ?")
  const latestEnd = db
    .prepare<[string], number | null>('SELECT max(ended_at) FROM turns WHERE session_key = ?')
    .pluck()
  const endUnread = db.prepare<[number, string, string | null]>(
    `UPDATE turns SET status = 'interrupted', ended_at = ?
     WHERE session_key = ? AND id IS NOT ? AND status = 'running' AND id IN (SELECT msg_id FROM held_messages)`,
  )
  const running = db.prepare<[string], { id: string; tag: string | null; origin: string | null }>(
    `SELECT id, tag, origin FROM turns WHERE session_key = ? AND status = 'running'
     ORDER BY started_at DESC, rowid DESC`,
  )
  const originsFromTurnAt = db
    .prepare<[string, string, number], string | null>(
      `SELECT DISTINCT origin FROM turns WHERE session_key = ? AND started_at >=
         (SELECT coalesce(max(started_at), 0) FROM turns WHERE session_key = ? AND started_at <= ?)`,
    )
    .pluck()
  const latestStatus = db
    .prepare<[string], string>(
      'SELECT status FROM turns WHERE session_key = ? ORDER BY started_at DESC, rowid DESC LIMIT 1',
    )
    .pluck()
  const recent = db.prepare<
    [string],
    { id: string; status: string; origin: string | null; tag: string | null }
  >(
    `SELECT id, status, origin, tag FROM turns
     WHERE session_key = ? AND id NOT IN (SELECT msg_id FROM held_messages)
     ORDER BY started_at DESC, rowid DESC LIMIT 20`,
  )
  const anyDone = db
    .prepare<[string], number>(`SELECT 1 FROM turns WHERE session_key = ? AND status = 'done' LIMIT 1`)
    .pluck()
  const latest = db.prepare<[string, number], TurnTimes>(
    `SELECT id, status, started_at AS startedAt, ended_at AS endedAt FROM turns WHERE session_key = ?
     ORDER BY started_at DESC, rowid DESC LIMIT ?`,
  )

  return {
    begin(sessionKey: string, { id, tag, network }: StoredTurn, at: number): void {
      begin.run(id, sessionKey, at, originName(network), tag)
    },
    end(id: string, status: EndedTurnStatus, at: number): void {
      end.run(status, at, id)
    },
    setSwitchCount(id: string, count: number): void {
      setSwitchCount.run(count, id)
    },
    setOrigin(id: string, origin: TurnOrigin): void {
      setOrigin.run(originName(origin), id)
    },
    /** Marks the turn as refused: the service would not accept its message later either. */
    setRefused(id: string): void {
      setRefused.run(id)
    },
    /** When the latest turn ended; 0 when none has ended. */
    latestEnd(sessionKey: string): number {
      return latestEnd.get(sessionKey) ?? 0
    },
    /** Ends running turns that a restart cut before the agent had read their message. The message is still held. */
    endUnread(sessionKey: string, at: number, liveTurn: string | null): void {
      endUnread.run(at, sessionKey, liveTurn)
    },
    /** Origin of the turn that wrote the handoff note. */
    noteOrigin(sessionKey: string): TurnOrigin {
      const origin = noteOrigin.get(sessionKey)
      return origin === undefined ? PERSON : originFromName(origin)
    },
    /** The running turns, newest first. */
    running(sessionKey: string): StoredTurn[] {
      return running
        .all(sessionKey)
        .map(({ id, tag, origin }) => ({ id, tag, network: originFromName(origin) }))
    },
    /** The origins of the turn that was the latest at that time and of all later ones. */
    originsFromTurnAt(sessionKey: string, at: number): TurnOrigin[] {
      return originsFromTurnAt.all(sessionKey, sessionKey, at).map(originFromName)
    },
    /** The latest turns, oldest first. */
    latest(sessionKey: string, count: number): TurnTimes[] {
      return latest.all(sessionKey, count).reverse()
    },
    /** Ids of the person's turns that failed or were stopped since the latest answer, oldest first. */
    unanswered(sessionKey: string): string[] {
      const turns = recent.all(sessionKey)
      const answered = turns.findIndex(({ status }) => status === 'done' || status === 'running')
      return turns
        .slice(0, answered < 0 ? undefined : answered)
        .filter(({ origin, tag }) => originFromName(origin) === PERSON && tag === null)
        .map(({ id }) => id)
        .reverse()
    },
    hasDoneTurn(sessionKey: string): boolean {
      return anyDone.get(sessionKey) !== undefined
    },
    latestFailed(sessionKey: string): boolean {
      return latestStatus.get(sessionKey) === 'failed'
    },
  }
}
