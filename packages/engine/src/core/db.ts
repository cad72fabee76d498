import Database from 'better-sqlite3'
import { migrations } from './migrations'

export type Db = Database.Database

/** Opens the database file, made when missing, and brings it up to date. */
export const openDb = (file: string): Db => {
  // Nobody else may hold the file: a lock is a fault to report, not to wait for.
  const db = new Database(file, { timeout: 0 })
  try {
    db.pragma('journal_mode = WAL')
    db.pragma('foreign_keys = ON')
    migrate(db)
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

const migrate = (db: Db): void => {
  const applied = db.pragma('user_version', { simple: true }) as number
  for (const [index, script] of migrations.entries()) {
    if (index < applied) continue
    const version = index + 1
    try {
      db.transaction(() => {
        db.exec(script)
        db.pragma(`user_version = ${version}`)
      })()
    } catch (error) {
      throw new Error(`database migration ${version} failed: ${(error as Error).message}`, { cause: error })
    }
  }
}
