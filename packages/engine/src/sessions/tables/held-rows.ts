import type { ChatMessage } from '@pelmoria/contract'
import type { Statements } from '../../core'

interface HeldRow {
  msg_id: string
  text: string
  projects: string | null
}

/** The person's messages that no agent has taken up yet, with the text meant for it. */
export const heldRows = (db: Statements) => {
  const insert = db.prepare<[string, string, string, string | null]>(
    `INSERT OR IGNORE INTO held_messages (msg_id, session_key, text, images, projects) VALUES (?, ?, ?, '[]', ?)`,
  )
  const remove = db.prepare<[string]>('DELETE FROM held_messages WHERE msg_id = ?')
  // In the order of sending: a message that began a turn has moved to the end of its transcript.
  const all = db.prepare<[string], HeldRow>(
    'SELECT msg_id, text, projects FROM held_messages WHERE session_key = ? ORDER BY rowid',
  )

  return {
    keep(sessionKey: string, msgId: string, text: string, tags: string[]): void {
      insert.run(msgId, sessionKey, text, tags.length > 0 ? JSON.stringify(tags) : null)
    },
    remove(msgId: string): void {
      remove.run(msgId)
    },
    all(sessionKey: string): { msgId: ChatMessage['id']; text: string; tags: string[] }[] {
      return all.all(sessionKey).map(({ msg_id, text, projects }) => ({
        msgId: msg_id,
        text,
        tags: projects === null ? [] : JSON.parse(projects),
      }))
    },
  }
}
