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

interface KeptMessage {
  msgId: string
  text: string
  /** What the person tagged it with. */
  tags: string[]
  /** The work that it belongs to. */
  tag: string | null
  network: TurnOrigin
  keepUntil: number | null
}

/** The messages that no agent has taken up yet and that survive a restart, with the text meant for the agent. */
export const heldRows = (db: Statements) => {
  const insert = db.prepare<[HeldRow & { sessionKey: string }]>(
    `INSERT OR IGNORE INTO held_messages (msg_id, session_key, text, images, projects, tag, origin, keep_until)
     VALUES (@msgId, @sessionKey, @text, '[]', @projects, @tag, @origin, @keepUntil)`,
  )
  const remove = db.prepare<[string]>('DELETE FROM held_messages WHERE msg_id = ?')
  // In the order of sending: a message that began a turn has moved to the end of its transcript.
  const all = db.prepare<[string], HeldRow>(
    `SELECT msg_id AS msgId, text, projects, tag, origin, keep_until AS keepUntil FROM held_messages
     WHERE session_key = ? ORDER BY rowid`,
  )

  return {
    keep(sessionKey: string, { tags, network, ...message }: KeptMessage): void {
      const projects = tags.length > 0 ? JSON.stringify(tags) : null
      insert.run({ ...message, sessionKey, projects, origin: originName(network) })
    },
    remove(msgId: string): void {
      remove.run(msgId)
    },
    all(sessionKey: string): KeptMessage[] {
      return all.all(sessionKey).map(({ projects, origin, ...message }) => ({
        ...message,
        tags: projects === null ? [] : JSON.parse(projects),
        network: originFromName(origin),
      }))
    },
  }
}
