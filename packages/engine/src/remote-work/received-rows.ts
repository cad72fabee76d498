import type { Core } from '../core'
import type { ReportStatus } from './envelope'

export type ReceivedState = 'new' | 'asked' | 'open' | 'refused'

export interface ReceivedRow {
  id: number
  request: string
  from_address: string
  own: 0 | 1
  project_id: string | null
  title: string
  from_title: string
  task: string
  state: ReceivedState
  card: string | null
  session_key: string | null
  reported_at: number | null
  report_status: ReportStatus | null
  report_answer: string | null
}

type NewRow = Pick<ReceivedRow, 'request' | 'from_address' | 'own' | 'title' | 'from_title' | 'task'> & {
  msg_id: string
  created_at: number
}

/** The table of the work that other computers sent. */
export const receivedRows = ({ db, writes }: Pick<Core, 'db' | 'writes'>) => {
  const select = <Params extends unknown[]>(where: string) =>
    db.prepare<Params, ReceivedRow>(`SELECT rowid AS id, * FROM remote_in WHERE ${where} ORDER BY rowid`)
  const update = <Params extends unknown[]>(set: string, condition = 'TRUE') =>
    db.prepare<Params>(`UPDATE remote_in SET ${set} WHERE rowid = ? AND ${condition}`)
  const move = update<[ReceivedState, number, ReceivedState]>('state = ?', 'state = ?')
  return {
    add: db.prepare<[NewRow]>(
      `INSERT OR IGNORE INTO remote_in (msg_id, request, from_address, own, title, from_title, task, state, created_at)
       VALUES (@msg_id, @request, @from_address, @own, @title, @from_title, @task, 'new', @created_at)`,
    ),
    byId: select<[number]>('rowid = ?'),
    byMessage: select<[string]>('msg_id = ?'),
    asked: select<[]>(`state = 'asked'`),
    unreported: select<[]>(`state = 'open' AND report_status IS NULL`),
    owedReports: select<[]>('report_status IS NOT NULL AND reported_at IS NULL'),
    /** Returns false when the row is no longer in the state `from`. */
    move: (id: number, from: ReceivedState, to: ReceivedState): boolean => move.run(to, id, from).changes > 0,
    setProject: update<[string, number]>('project_id = ?'),
    setCard: update<[string, number]>('card = ?'),
    setSession: update<[string, number]>('session_key = ?'),
    /**
     * Only the first report of a row is stored. On a full disk the write is deferred instead of failing, since the work
     * is already done.
     */
    setReport: writes.prepare<[ReportStatus, string, number]>(
      'UPDATE remote_in SET report_status = ?, report_answer = ? WHERE rowid = ? AND report_status IS NULL',
    ),
    setReported: update<[number, number]>('reported_at = ?'),
  }
}

export type ReceivedRows = ReturnType<typeof receivedRows>
