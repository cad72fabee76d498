import { originFromName, originName, type TurnOrigin } from '../../approvals'
import type { Statements } from '../../core'

interface HeldRow {
  msgId: string
  text: string
  projects: string | null
  tag: string | null
  origin: string
  keepUntil: number | null
}

interface StoredMessage {
  msgId: string
  text: string
  /** The person's tags. */
  tags: string[]
  /** The tag of the turn that the message starts, such as that of an automation. */
  tag: string | null
  network: TurnOrigin
  keepUntil: number | null
}

/** Messages that no agent has read yet and that survive a restart, with the text for the agent. */
export const heldRows = (db: Statements) => {
  const insert = db.prepare<[HeldRow & { sessionKey: string }]>(
    `INSERT OR IGNORE INTO held_messages (msg_id, session_key, text, images, projects, tag, origin, keep_until)
     VALUES (@msgId, @sessionKey, @text, '[]', @projects, @tag, @origin, @keepUntil)`,
  )
  const remove = db.prepare<[string]>('DELETE FROM held_messages WHERE msg_id = ?')
  // By row id, the order of sending. The transcript's order differs, since a message moves to its end when its turn
  // begins.
  const all = db.prepare<[string], HeldRow>(
    `SELECT msg_id AS msgId, text, projects, tag, origin, keep_until AS keepUntil FROM held_messages
     WHERE session_key = ? ORDER BY rowid`,
  )

  return {
    add(sessionKey: string, { tags, network, ...message }: StoredMessage): void {
      const projects = tags.length > 0 ? JSON.stringify(tags) : null
      insert.run({ ...message, sessionKey, projects, origin: originName(network) })
    },
    remove(msgId: string): void {
      remove.run(msgId)
    },
    all(sessionKey: string): StoredMessage[] {
      return all.all(sessionKey).map(({ projects, origin, ...message }) => ({
        ...message,
        tags: projects === null ? [] : JSON.parse(projects),
        network: originFromName(origin),
      }))
    },
  }
}
