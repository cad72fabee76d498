import { type Clock, type Db, type Emit, EventHub, type Log, logEvent, Settings } from '../core'

/** What every area of the engine may use. */
export interface EngineCore {
  db: Db
  clock: Clock
  settings: Settings
  emit: Emit
  log: Log
}

export const engineCore = (db: Db, clock: Clock): { core: EngineCore; events: EventHub } => {
  const events = new EventHub()
  const log: Log = (kind, sessionKey, detail) => {
    // What was still under way when the engine stopped ends later and finds the database closed.
    if (db.open) logEvent(db, kind, sessionKey, detail)
  }
  return { core: { db, clock, settings: new Settings(db), emit: events.emit, log }, events }
}
