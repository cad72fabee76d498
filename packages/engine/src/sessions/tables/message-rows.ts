import type { ChatMessage } from '@pelmoria/contract'
import type { Statements } from '../../core'

interface MessageRow {
  id: string
  role: ChatMessage['role']
  text: string
  meta: string | null
  ts: number
}

const toMessage = ({ id, role, text, meta, ts }: MessageRow): ChatMessage => ({
  id,
  role,
  text,
  ts,
  ...(meta !== null && { meta: JSON.parse(meta) }),
})

const END = { ts: Number.MAX_SAFE_INTEGER, row: 0 }

/** The transcripts. Messages with the same time are ordered by row id. */
export const messageRows = (db: Statements) => {
  const insert = db.prepare<[string, string, string, string, string | null, number]>(
    'INSERT INTO messages (id, session_key, role, text, meta, ts) VALUES (?, ?, ?, ?, ?, ?)',
  )
  const get = db.prepare<[string, string], MessageRow>(
    'SELECT id, role, text, meta, ts FROM messages WHERE id = ? AND session_key = ?',
  )
  const remove = db.prepare<[string]>('DELETE FROM messages WHERE id = ?')
  const removeUserMessages = db.prepare<[string, string]>(
    `DELETE FROM messages WHERE session_key = ? AND role = 'user' AND text = ?`,
  )
  const moveToEnd = db.prepare<[number, string]>(
    'UPDATE messages SET ts = ?, rowid = (SELECT max(rowid) + 1 FROM messages) WHERE id = ?',
  )
  const latest = db.prepare<[string, number], MessageRow>(
    `SELECT id, role, text, meta, ts FROM messages WHERE session_key = ?
     ORDER BY ts DESC, rowid DESC LIMIT ?`,
  )
  const placeOf = db.prepare<[string], { ts: number; row: number }>(
    'SELECT ts, rowid AS row FROM messages WHERE id = ?',
  )
  const earlier = db.prepare<[string, number, number, number], MessageRow>(
    `SELECT id, role, text, meta, ts FROM messages WHERE session_key = ? AND (ts, rowid) < (?, ?)
     ORDER BY ts DESC, rowid DESC LIMIT ?`,
  )
  const lastOfKind = db
    .prepare<[string, number, number], string>(
      `SELECT session_key FROM messages JOIN sessions ON key = session_key
       WHERE kind = ? AND (ts, messages.rowid) < (?, ?) ORDER BY ts DESC, messages.rowid DESC LIMIT 1`,
    )
    .pluck()
  const firstAt = db
    .prepare<[string], number | null>('SELECT min(ts) FROM messages WHERE session_key = ?')
    .pluck()
  const lastAt = db
    .prepare<[string], number | null>('SELECT max(ts) FROM messages WHERE session_key = ?')
    .pluck()
  const fromUser = db
    .prepare<[string], number>(`SELECT 1 FROM messages WHERE session_key = ? AND role = 'user' LIMIT 1`)
    .pluck()
  // The text is given to an agent as its own answer, so mail notes, which quote other people, are left out.
  const latestAnswer = db
    .prepare<[string], string>(
      `SELECT text FROM messages WHERE session_key = ? AND role = 'assistant' AND meta ->> 'kind' IS NOT 'mail'
       ORDER BY ts DESC, rowid DESC LIMIT 1`,
    )
    .pluck()
  const latestQuestion = db.prepare<[string, string], MessageRow>(
    `SELECT id, role, text, meta, ts FROM messages WHERE session_key = ? AND role = 'user' AND text <> ?
       AND id NOT IN (SELECT msg_id FROM held_messages)
     ORDER BY ts DESC, rowid DESC LIMIT 1`,
  )
  const answersIn = (keysSql: string) =>
    db
      .prepare<[string, string], string>(
        `SELECT text FROM messages WHERE session_key IN (${keysSql}) AND role = 'assistant' AND instr(text, ?) > 0
         ORDER BY ts DESC, rowid DESC LIMIT 50`,
      )
      .pluck()
  const answersContaining = answersIn('?')
  const answersOfKind = answersIn('SELECT key FROM sessions WHERE kind = ?')

  return {
    add(sessionKey: string, { id, role, text, meta, ts }: ChatMessage): void {
      insert.run(id, sessionKey, role, text, meta ? JSON.stringify(meta) : null, ts)
    },
    get(sessionKey: string, id: string): ChatMessage | null {
      const row = get.get(id, sessionKey)
      return row ? toMessage(row) : null
    },
    /** Also removes the message from `held_messages` (ON DELETE CASCADE), so that no restart sends it to the agent. */
    remove(id: string): void {
      remove.run(id)
    },
    removeUserMessages(sessionKey: string, text: string): void {
      removeUserMessages.run(sessionKey, text)
    },
    moveToEnd(id: string, ts: number): void {
      moveToEnd.run(ts, id)
    },
    /** The newest messages, oldest first. */
    latest(sessionKey: string, limit: number): ChatMessage[] {
      return latest.all(sessionKey, limit).reverse().map(toMessage)
    },
    /** The newest messages before `id`, oldest first. An unknown id stands for the end. */
    before(id: string, sessionKey: string, limit: number): ChatMessage[] {
      const { ts, row } = placeOf.get(id) ?? END
      return earlier.all(sessionKey, ts, row, limit).reverse().map(toMessage)
    },
    /** Of the conversations of this kind, the one with the latest message before `id`. */
    lastKeyBefore(id: string, kind: string): string | undefined {
      const { ts, row } = placeOf.get(id) ?? END
      return lastOfKind.get(kind, ts, row)
    },
    firstAt(sessionKey: string): number | null {
      return firstAt.get(sessionKey) ?? null
    },
    /** The time for a new last message. Never earlier than the last one, even if the PC's clock was set back. */
    nextAt(sessionKey: string, now: number): number {
      return Math.max(now, lastAt.get(sessionKey) ?? 0)
    },
    anyFromUser(sessionKey: string): boolean {
      return fromUser.get(sessionKey) !== undefined
    },
    latestAnswer(sessionKey: string): string | null {
      return latestAnswer.get(sessionKey) ?? null
    },
    /** The latest message of the user that an agent has read, except those with the text `except`. */
    latestQuestion(sessionKey: string, except: string): ChatMessage | null {
      const row = latestQuestion.get(sessionKey, except)
      return row ? toMessage(row) : null
    },
    /**
     * Answers of the conversation that contain the text; if there are none, those of all conversations of the kind.
     * Newest first, at most 50.
     */
    answersContaining(sessionKey: string, kind: string, text: string): string[] {
      if (text === '') return []
      const own = answersContaining.all(sessionKey, text)
      return own.length > 0 ? own : answersOfKind.all(kind, text)
    },
  }
}
