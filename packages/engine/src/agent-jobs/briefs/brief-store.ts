/*
 * Keeps briefs in the SQLite table `session_brief` and serves them back as `SessionBrief` values.
 * The statements are prepared when `briefStore` is called, and the returned methods share them.
 * Each save also records the conversation's own update time, which `briefSource` hands back
 * separately, so a caller can compare it with the present one.
 */
import type { SessionBrief } from '@pelmoria/contract'
import type { Db } from '../../core'
import type { BriefMessage } from './brief-prompt'

const LAST_MESSAGES = 8

interface BriefRow {
  done: string
  next: string
  needs_me: number
  at: number
}

/** Stores one brief per conversation, and reads the messages from which briefs are written. */
export const briefStore = (db: Db) => {
  const save = db.prepare(
    `INSERT OR REPLACE INTO session_brief (session_key, done, next, needs_me, at, source_updated_at)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  const brief = db.prepare<[string], BriefRow>(
    'SELECT done, next, needs_me, at FROM session_brief WHERE session_key = ?',
  )
  const source = db
    .prepare<[string], number>('SELECT source_updated_at FROM session_brief WHERE session_key = ?')
    .pluck()
  // `rowid` settles the order of messages with an equal `ts`.
  const messages = db.prepare<[string, number], BriefMessage>(
    `SELECT role, text FROM messages WHERE session_key = ? AND role IN ('user', 'assistant')
     ORDER BY ts DESC, rowid DESC LIMIT ?`,
  )

  return {
    saveBrief(key: string, { done, next, needsMe, at }: SessionBrief, conversationUpdatedAt: number): void {
      // SQLite has no boolean type and the driver refuses to bind one, so `needsMe` is stored as 1
      // or 0.
      save.run(key, done, next, Number(needsMe), at, conversationUpdatedAt)
    },
    briefOf(key: string): SessionBrief | null {
      const row = brief.get(key)
      return row ? { done: row.done, next: row.next, needsMe: row.needs_me === 1, at: row.at } : null
    },
    /** The conversation's `updatedAt` when its brief was written; null without a brief. */
    briefSource(key: string): number | null {
      return source.get(key) ?? null
    },
    /** Oldest first. */
    lastMessages(key: string): BriefMessage[] {
      // The query takes the newest eight, newest first. Sorting upwards in SQL would make the
      // limit keep the oldest eight instead.
      return messages.all(key, LAST_MESSAGES).reverse()
    },
  }
}

export type BriefStore = ReturnType<typeof briefStore>
