import type { Db } from '../../core'
import { backgroundRows } from './background-rows'
import { handoffRows } from './handoff-rows'
import { heldRows } from './held-rows'
import { messageRows } from './message-rows'
import { sessionRows } from './session-rows'
import { threadRows } from './thread-rows'
import { turnRows } from './turn-rows'

/** Everything that conversations store, its statements prepared once for the database. */
export const sessionTables = (db: Db) => ({
  sessions: sessionRows(db),
  messages: messageRows(db),
  held: heldRows(db),
  turns: turnRows(db),
  background: backgroundRows(db),
  handoffs: handoffRows(db),
  threads: threadRows(db),
  /** All of it is stored or nothing, also when the process is killed meanwhile. */
  atomically: <Stored>(store: () => Stored): Stored => db.transaction(store)(),
})

export type SessionTables = ReturnType<typeof sessionTables>
export type { SubagentRow, WorkflowRow } from './background-rows'
export type { Handoff } from './handoff-rows'
export type { SessionRow } from './session-rows'
export type { Thread } from './thread-rows'
