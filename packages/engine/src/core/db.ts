import Database from 'better-sqlite3'
import { migrations } from './migrations'

export type Db = Database.Database

/** Opens the database file and applies missing migrations. Creates the file if it does not exist. */
export const openDb = (file: string): Db => {
  // No other program should use the file. A lock is an error to report, so do not wait for it.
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
