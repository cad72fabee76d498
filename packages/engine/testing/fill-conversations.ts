import path from 'node:path'
import { openDb } from '../src/core'

/** The text of a message. Begins with the message's index, so that a test can recognize it. */
const answerText = (place: number): string => `${place}. 번째 답이에요. `.repeat(20)

/** Adds a number of messages to each of these conversations. No engine may be running on the folder. */
export const fillConversations = (dataDir: string, lengths: Record<string, number>): void => {
  const db = openDb(path.join(dataDir, 'engine.db'))
  const message = db.prepare(
    `INSERT INTO messages (id, session_key, role, text, ts) VALUES (?, ?, 'assistant', ?, ?)`,
  )
  const turn = db.prepare(
    `INSERT INTO turns (id, session_key, status, started_at, ended_at) VALUES (?, ?, 'done', ?, ?)`,
  )
  db.transaction(() => {
    for (const [key, length] of Object.entries(lengths)) {
      for (let i = 0; i < length; i++) {
        message.run(`${key}/${i}`, key, answerText(i), i)
        if (i % 2) turn.run(`${key}/${i}`, key, i, i)
      }
    }
  })()
  db.close()
}
