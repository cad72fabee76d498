import { parseJson } from '@pelmoria/contract'
import type { Db } from './db'

/** The stored settings of all services, as one text for each key. A missing row means the default. */
export class Settings {
  private readonly select
  private readonly upsert
  private readonly remove

  constructor(db: Db) {
    this.select = db.prepare<[string], string>('SELECT value FROM settings WHERE key = ?').pluck()
    this.upsert = db.prepare<[string, string]>(
      'INSERT INTO settings (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    )
    this.remove = db.prepare<[string]>('DELETE FROM settings WHERE key = ?')
  }

  get(key: string): string | undefined {
    return this.select.get(key)
  }

  /** A value stored as JSON; undefined if it is missing or invalid. */
  getJson(key: string): unknown {
    return parseJson(this.get(key) ?? '')
  }

  set(key: string, value: string): void {
    this.upsert.run(key, value)
  }

  /** Restores the default value. */
  delete(key: string): void {
    this.remove.run(key)
  }
}
