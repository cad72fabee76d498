import type { DeferredWrites } from '../../core'
import { backgroundRows } from './background-rows'
import { handoffRows } from './handoff-rows'
import { heldRows } from './held-rows'
import { jobRows } from './job-rows'
import { messageRows } from './message-rows'
import { sessionRows } from './session-rows'
import { threadRows } from './thread-rows'
import { turnRows } from './turn-rows'

/** All tables of conversations. Their statements are prepared once for each database. */
export const sessionTables = (writes: DeferredWrites) => ({
  sessions: sessionRows(writes),
  messages: messageRows(writes),
  held: heldRows(writes),
  turns: turnRows(writes),
  background: backgroundRows(writes),
  handoffs: handoffRows(writes),
  jobs: jobRows(writes),
  threads: threadRows(writes),
  /** Runs a function as one transaction. On a full disk it is deferred. */
  atomically: writes.atomically,
  /** Like `atomically`, but throws on a full disk. */
  atomicallyNow: writes.atomicallyNow,
})

export type SessionTables = ReturnType<typeof sessionTables>
export type { SubagentRow, WorkflowRow } from './background-rows'
export type { Handoff } from './handoff-rows'
export type { SessionRow } from './session-rows'
export type { Thread } from './thread-rows'
