import type { Statement } from 'better-sqlite3'
import type { Db } from './db'

const inserts = new WeakMap<Db, Statement>()

/** Adds a row to the event log, with the current time. */
export const logEvent = (db: Db, kind: string, sessionKey: string | null, detail: object): void => {
  let insert = inserts.get(db)
  if (!insert) {
    insert = db.prepare('INSERT INTO events (ts, kind, session_key, detail) VALUES (?, ?, ?, ?)')
    inserts.set(db, insert)
  }
  insert.run(Date.now(), kind, sessionKey, JSON.stringify(detail))
}
