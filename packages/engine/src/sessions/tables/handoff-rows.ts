import type { Statements } from '../../core'

export interface Handoff {
  status: 'writing' | 'done' | 'failed' | 'skipped'
  /** The conversation that continues this one; null before it exists and after it is removed. */
  toKey: string | null
}

/** Handoffs of long conversations to new ones. Each conversation has at most one. */
export const handoffRows = (db: Statements) => {
  const get = db.prepare<[string], Handoff>('SELECT status, to_key AS toKey FROM handoffs WHERE from_key = ?')
  const set = db.prepare<[{ fromKey: string; at: number } & Handoff]>(
    `INSERT INTO handoffs (from_key, to_key, status, created_at) VALUES (@fromKey, @toKey, @status, @at)
     ON CONFLICT (from_key) DO UPDATE SET to_key = excluded.to_key, status = excluded.status`,
  )
  const source = db
    .prepare<[string], string>(`SELECT from_key FROM handoffs WHERE to_key = ? AND status = 'done'`)
    .pluck()

  return {
    get(fromKey: string): Handoff | null {
      return get.get(fromKey) ?? null
    },
    set(fromKey: string, handoff: Handoff, at: number): void {
      set.run({ fromKey, at, ...handoff })
    },
    /** The conversation that was handed over to this one. */
    source(toKey: string): string | null {
      return source.get(toKey) ?? null
    },
  }
}
