/*
 * Empties a conversation while its old messages stay stored under an archive key: it refuses while
 * work is running or waiting, then lets the child go, moves the rows and replaces the state in
 * memory.
 */
import { workingInBackground } from './child/background-work'
import { clearIdle } from './child/idle-close'
import { retire } from './child/retire'
import { setTodos } from './child/todos'
import { HistoryState } from './state/history-state'
import { MessageQueue } from './state/message-queue'
import type { SessionState } from './state/session-state'

/** Moves the whole history to another key and empties the conversation. False while it is busy. */
export const startOver = async (session: SessionState, archiveKey: string): Promise<boolean> => {
  const { key, deps } = session
  if (session.turn || session.phase !== 'idle' || session.held > 0 || session.queue.waitingSlot) return false
  if (session.childState.switching) return false
  if (session.hasChild && workingInBackground(session)) return false

  clearIdle(session)
  // Awaited only at the end, so that nothing else can run between the checks above and the reset.
  const childGone = retire(session)
  // Comes before the reset: if the move throws, the state in memory still belongs to the stored
  // history.
  session.record.moveHistory(archiveKey)
  resetState(session)
  session.log('session.start-over', { archive: archiveKey })
  deps.emit({ type: 'session.cleared', sessionKey: key })
  await childGone
  return true
}

const resetState = (session: SessionState): void => {
  session.historyState = new HistoryState(session.key, session.deps.tables)
  session.queue = new MessageQueue()
  session.check = session.deps.permissionCheck(session.conversation)
  setTodos(session, [])
}
