import { parseJson } from '@pelmoria/contract'
import type { Statements } from '../../core'

/** The jobs that a conversation's agent has scheduled, stored as one setting for each conversation. */
const JOBS_KEY = 'session.jobs:'

export const FORGET_JOBS = `DELETE FROM settings WHERE key = '${JOBS_KEY}' || ?`

export const jobRows = (db: Statements) => {
  const get = db.prepare<[string], string>('SELECT value FROM settings WHERE key = ?').pluck()
  const set = db.prepare<[string, string]>('INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)')
  return {
    get: (key: string): unknown => parseJson(get.get(JOBS_KEY + key) ?? ''),
    set(key: string, jobs: object): void {
      set.run(JOBS_KEY + key, JSON.stringify(jobs))
    },
  }
}
