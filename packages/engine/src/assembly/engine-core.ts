import { type Clock, type Db, type Emit, EventHub, type Log, logEvent, Settings } from '../core'
import type { SessionManager } from '../sessions'
import type { EngineWorld } from './engine-world'

/** What every area of the engine is built on. */
export interface EngineCore {
  db: Db
  clock: Clock
  settings: Settings
  emit: Emit
  log: Log
  /** The person's data folder. */
  dataDir: string
  /** This PC's id. */
  pcId: string
  world: EngineWorld
  /** The conversations; there from the moment when the engine is put together. */
  sessions(): SessionManager
}

export const engineCore = (
  place: Pick<EngineCore, 'db' | 'dataDir' | 'pcId' | 'world' | 'sessions'>,
): { core: EngineCore; events: EventHub } => {
  const { db, world } = place
  const events = new EventHub()
  const log: Log = (kind, sessionKey, detail) => {
    // What was still under way when the engine stopped ends later and finds the database closed.
    if (db.open) logEvent(db, kind, sessionKey, detail)
  }
  const core = { ...place, clock: world.clock, settings: new Settings(db), emit: events.emit, log }
  return { core, events }
}
