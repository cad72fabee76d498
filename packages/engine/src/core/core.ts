import type { Clock } from './clock'
import type { Db } from './db'
import { logEvent } from './event-log'
import type { Emit, Log } from './hooks'
import { Settings } from './settings'

/** What every area of the engine is built on. An area names everything else that it needs. */
export interface Core {
  db: Db
  clock: Clock
  settings: Settings
  emit: Emit
  log: Log
  /** The person's data folder. */
  dataDir: string
  /** This PC's id. */
  pcId: string
}

export const createCore = (given: Omit<Core, 'settings' | 'log'>): Core => {
  const { db } = given
  const log: Log = (kind, sessionKey, detail) => {
    // What was still under way when the engine stopped ends later and finds the database closed.
    if (db.open) logEvent(db, kind, sessionKey, detail)
  }
  return { ...given, settings: new Settings(db), log }
}
