import { randomUUID } from 'node:crypto'
import type { Core } from '../../core'

export const HOUR_KIND = 'hour'
export const ASIDE_KIND = 'aside'

export interface Ask {
  id: string
  projectId: string
  approvalId: string
  askedIn: string
  question: string
  /** The suggested answers, as a JSON list. */
  options: string
  askedAt: number
  /** Null while the question is open, and if the owner declined it. */
  answer: string | null
}

const ASKS = `SELECT id, project_id AS projectId, approval_id AS approvalId, asked_in AS askedIn, question, options,
  created_at AS askedAt, answer FROM pm_asks`
const NEW_EVENT = `INSERT INTO pm_events (id, project_id, kind, key, created_at) VALUES (?, ?, ?, ?, ?)
  ON CONFLICT (project_id, kind, key)`
const UNREAD = 'project_id = ? AND read_at IS NULL'

/** What the project managers have to read: events of their projects, and the owner's answers to their questions. */
export const pmInbox = ({ db, writes, clock }: Pick<Core, 'db' | 'writes' | 'clock'>) => {
  const addOnce = db.prepare(`${NEW_EVENT} DO NOTHING`)
  const addAgain = db.prepare(`${NEW_EVENT} DO UPDATE SET read_at = NULL, created_at = excluded.created_at`)
  const withdraw = db.prepare(`DELETE FROM pm_events WHERE ${UNREAD} AND kind = ? AND key = ?`)
  const events = db.prepare<[string], { kind: string; key: string }>(
    `SELECT kind, key FROM pm_events WHERE ${UNREAD} ORDER BY created_at, rowid`,
  )
  const answers = db.prepare<[string], Ask>(
    `${ASKS} WHERE ${UNREAD} AND status <> 'open' ORDER BY answered_at, rowid`,
  )
  const readEvents = db.prepare(`UPDATE pm_events SET read_at = ? WHERE ${UNREAD}`)
  const readAnswers = db.prepare(`UPDATE pm_asks SET read_at = ? WHERE ${UNREAD} AND status <> 'open'`)
  const open = db.prepare<[], Ask>(`${ASKS} WHERE status = 'open' ORDER BY created_at, rowid`)
  const addAsk = db.prepare(
    `INSERT INTO pm_asks (id, project_id, approval_id, asked_in, question, options, created_at, status)
     VALUES (@id, @projectId, @approvalId, @askedIn, @question, @options, @askedAt, 'open')`,
  )
  // Must also succeed on a full disk, since the owner has decided.
  const closeAsk = writes.prepare('UPDATE pm_asks SET status = ?, answer = ?, answered_at = ? WHERE id = ?')
  const removeAsk = db.prepare('DELETE FROM pm_asks WHERE id = ?')
  const setAside = db.prepare(
    `SELECT 1 FROM nudge_state WHERE item_key = 'approval:' || ? AND dismissed_at IS NOT NULL`,
  )

  return {
    /**
     * A GitHub signal with the same key is recorded once. A scheduled wake and a question that is set aside become
     * unread again each time.
     */
    record(projectId: string, kind: 'pr' | 'ci' | typeof HOUR_KIND | typeof ASIDE_KIND, key: string): void {
      const statement = kind === HOUR_KIND || kind === ASIDE_KIND ? addAgain : addOnce
      statement.run(randomUUID(), projectId, kind, key, clock.now())
    },
    withdraw: (projectId: string, kind: string, key: string): void => void withdraw.run(projectId, kind, key),
    /** `any` also counts the scheduled wake, which is not listed in `events`. */
    unread(projectId: string): { events: string[]; answers: Ask[]; any: boolean } {
      const all = events.all(projectId)
      const answered = answers.all(projectId)
      return {
        events: all.filter(({ kind }) => kind !== HOUR_KIND).map(({ key }) => key),
        answers: answered,
        any: all.length + answered.length > 0,
      }
    },
    markRead: db.transaction((projectId: string): void => {
      readEvents.run(clock.now(), projectId)
      readAnswers.run(clock.now(), projectId)
    }),
    /** The open questions of all projects, oldest first. */
    openAsks: (): Ask[] => open.all(),
    addAsk: (ask: Omit<Ask, 'answer' | 'askedAt'>): void => void addAsk.run({ ...ask, askedAt: clock.now() }),
    closeAsk(id: string, status: 'answered' | 'declined', answer: string | null): void {
      closeAsk.run(status, answer, clock.now(), id)
    },
    removeAsk: (id: string): void => void removeAsk.run(id),
    isSetAside: ({ approvalId }: Ask): boolean => setAside.get(approvalId) !== undefined,
    removeProject: db.transaction((projectId: string): void => {
      db.prepare('DELETE FROM pm_events WHERE project_id = ?').run(projectId)
      db.prepare('DELETE FROM pm_asks WHERE project_id = ?').run(projectId)
    }),
  }
}

export type PmInbox = ReturnType<typeof pmInbox>
