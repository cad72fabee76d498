import type { Statements } from '../../core'

export interface Handoff {
  status: 'writing' | 'done' | 'failed' | 'skipped'
  /** The conversation that carries on; null before there is one, and once it is removed. */
  toKey: string | null
}

/** How long conversations were handed over to new ones. Each conversation comes to that once. */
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
    /** The conversation that this one carries on. */
    source(toKey: string): string | null {
      return source.get(toKey) ?? null
    },
  }
}
