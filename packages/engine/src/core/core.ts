import type { Clock } from './clock'
import type { Db } from './db'
import { DeferredWrites } from './deferred-writes'
import { logEvent } from './event-log'
import { isDiskFull } from './file-trouble'
import type { Emit, Log } from './hooks'
import { Settings } from './settings'

/** What every area of the engine receives. An area declares everything else that it needs. */
export interface Core {
  db: Db
  /** For writes that must not fail when the disk is full. */
  writes: DeferredWrites
  clock: Clock
  settings: Settings
  emit: Emit
  /** Never throws. */
  log: Log
  /** The person's data folder. */
  dataDir: string
  /** This PC's id. */
  pcId: string
}

export const createCore = (given: Omit<Core, 'writes' | 'settings' | 'log'>): Core => {
  const { db, clock } = given
  const log: Log = (kind, sessionKey, detail) => {
    // Work that was still running when the engine stopped may log after the database was closed.
    if (!db.open) return
    try {
      logEvent(db, kind, sessionKey, detail)
    } catch (error) {
      if (!isDiskFull(error)) console.error(`[pelmoria] could not log "${kind}"`, error)
    }
  }
  return { ...given, writes: new DeferredWrites(db, clock), settings: new Settings(db), log }
}
