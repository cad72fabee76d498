import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { type Db, openDb } from '../core'

/** Opens the engine's database in the data folder, both made when missing. */
export const openDataFolder = (dataDir: string): Db => {
  mkdirSync(dataDir, { recursive: true })
  return openDb(path.join(dataDir, 'engine.db'))
}
