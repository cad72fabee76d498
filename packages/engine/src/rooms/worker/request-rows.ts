import { sessionKeyOf } from '@pelmoria/contract'
import type { Core } from '../../core'

/** A file that the AI attached to its answer, as it was when the caller approved it. */
export interface RoomAnswerFile {
  real: string
  name: string
  size: number
  sha256: string
}

export type Outcome =
  { kind: 'answer'; text: string; label: string | null } | { kind: 'interrupted' | 'failed' }

/** A request for which the agent may still work, or something may still be posted. */
export interface OpenRequest {
  id: string
  roomId: string
  prompt: string
  /** The message in the room that called the AI; null until it was found there. */
  message: { id: string; createdAt: string } | null
}

/** The files of a posted answer, and the state of their sending. */
export interface OwedFiles {
  id: string
  roomId: string
  answerId: string | null
  files: RoomAnswerFile[]
  /** Names of files that are not sent, since they changed after the approval. */
  changed: string[]
  /** The id of the message with the files. All attempts use the same one. */
  messageId: string | null
  tries: number
}

interface Row {
  id: string
  room_id: string
  prompt: string
  status: 'running' | 'owed' | 'answered' | 'failed'
  outcome: Outcome['kind'] | null
  answer: string | null
  files: string | null
  files_state: 'owed' | 'sent' | 'dropped' | null
  answer_id: string | null
  files_msg: string | null
  files_tries: number
  files_changed: string | null
  message: string | null
}

const list = <Item>(json: string | null): Item[] => (json === null ? [] : JSON.parse(json))

/** The requests that this PC has claimed. Each update names the state that it expects, so a late one does nothing. */
export class RequestRows {
  constructor(private readonly core: Pick<Core, 'db' | 'writes' | 'clock'>) {}

  has(id: string): boolean {
    return this.get(id) !== undefined
  }

  /** Does nothing when the request is already stored. */
  add(id: string, roomId: string, prompt: string): void {
    this.core.db
      .prepare(
        `INSERT INTO room_requests (id, room_id, session_key, prompt, status, claimed_at)
         VALUES (?, ?, ?, ?, 'running', ?) ON CONFLICT DO NOTHING`,
      )
      .run(id, roomId, sessionKeyOf('room', roomId), prompt, this.core.clock.now())
  }

  running(): { id: string; roomId: string; prompt: string }[] {
    return this.rowsWhere(`status = 'running'`).map(({ id, room_id, prompt }) => ({
      id,
      roomId: room_id,
      prompt,
    }))
  }

  /** Includes a room's latest answered request while a card is open there, since its agent works on. */
  open(): OpenRequest[] {
    const rows = this.rowsWhere(
      `status IN ('running', 'owed') OR status = 'answered' AND files_state = 'owed'
       OR status = 'answered' AND rowid IN (
         SELECT max(rowid) FROM room_requests
         WHERE session_key IN (SELECT session_key FROM approvals WHERE status = 'pending') GROUP BY session_key)`,
    )
    return rows.map(({ id, room_id, prompt, message }) => ({
      id,
      roomId: room_id,
      prompt,
      message: message === null ? null : JSON.parse(message),
    }))
  }

  setMessage(id: string, message: OpenRequest['message']): void {
    this.update('message = ? WHERE id = ?', JSON.stringify(message), id)
  }

  /** Ends a request without an outcome for the room. What was not posted yet never will be. */
  withdraw(id: string): void {
    this.core.writes
      .prepare(
        `UPDATE room_requests SET status = 'failed', ended_at = coalesce(ended_at, @now),
           files_state = CASE files_state WHEN 'owed' THEN 'dropped' ELSE files_state END
         WHERE id = @id`,
      )
      .run({ id, now: this.core.clock.now() })
  }

  /** On a full disk this write is deferred, since the turn has ended anyway. */
  end(id: string, outcome: Outcome): void {
    const answer =
      outcome.kind === 'answer' ? JSON.stringify({ text: outcome.text, label: outcome.label }) : null
    this.core.writes
      .prepare(
        `UPDATE room_requests SET status = 'owed', outcome = @kind, answer = @answer, ended_at = @now,
           files_state = CASE WHEN @answer IS NOT NULL AND files IS NOT NULL THEN 'owed' END
         WHERE id = @id AND status = 'running'`,
      )
      .run({ id, kind: outcome.kind, answer, now: this.core.clock.now() })
  }

  /** The requests whose outcome the server has not accepted yet. */
  owedIds(): string[] {
    return this.rowsWhere(`status = 'owed'`).map(({ id }) => id)
  }

  /** The outcome, if the server has not accepted it yet. */
  owed(id: string): Outcome | undefined {
    const row = this.get(id)
    if (row?.status !== 'owed') return undefined
    return { kind: row.outcome, ...JSON.parse(row.answer ?? '{}') }
  }

  finish(id: string, status: 'answered' | 'failed', answerId: string | null): void {
    this.update(`status = ?, answer_id = ? WHERE id = ? AND status = 'owed'`, status, answerId, id)
  }

  /** The attached files; undefined unless the request is running. */
  attached(id: string): RoomAnswerFile[] | undefined {
    const row = this.get(id)
    return row?.status === 'running' ? list(row.files) : undefined
  }

  setAttached(id: string, files: RoomAnswerFile[]): void {
    this.update(`files = ? WHERE id = ? AND status = 'running'`, JSON.stringify(files), id)
  }

  owedFiles(): OwedFiles[] {
    return this.rowsWhere(`status = 'answered' AND files_state = 'owed'`).map((row) => ({
      id: row.id,
      roomId: row.room_id,
      answerId: row.answer_id,
      files: list(row.files),
      changed: list(row.files_changed),
      messageId: row.files_msg,
      tries: row.files_tries,
    }))
  }

  owesFiles(id: string): boolean {
    return this.get(id)?.files_state === 'owed'
  }

  saveFiles({ id, answerId, files, changed, messageId, tries }: OwedFiles): void {
    this.update(
      `answer_id = ?, files = ?, files_changed = ?, files_msg = ?, files_tries = ?
       WHERE id = ? AND files_state = 'owed'`,
      ...[answerId, JSON.stringify(files), JSON.stringify(changed), messageId, tries, id],
    )
  }

  finishFiles(id: string, state: 'sent' | 'dropped'): void {
    this.update(`files_state = ? WHERE id = ? AND files_state = 'owed'`, state, id)
  }

  private get(id: string): Row | undefined {
    return this.core.db.prepare<[string], Row>('SELECT * FROM room_requests WHERE id = ?').get(id)
  }

  private rowsWhere(condition: string): Row[] {
    return this.core.db
      .prepare<[], Row>(`SELECT * FROM room_requests WHERE ${condition} ORDER BY claimed_at, rowid`)
      .all()
  }

  private update(setAndWhere: string, ...values: unknown[]): void {
    this.core.db.prepare(`UPDATE room_requests SET ${setAndWhere}`).run(...values)
  }
}
