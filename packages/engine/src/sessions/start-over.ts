import { workingInBackground } from './child/background-work'
import { clearIdle } from './child/idle-close'
import { retire } from './child/retire'
import { setTodos } from './child/todos'
import { HistoryState } from './state/history-state'
import { MessageQueue } from './state/message-queue'
import type { SessionState } from './state/session-state'

/** Puts the whole history aside under a key of its own and starts empty. False while there is work under way. */
export const startOver = (session: SessionState, archiveKey: string): Promise<boolean> =>
  changeHistory(session, () => {
    session.record.moveHistory(archiveKey)
    session.log('session.start-over', { archive: archiveKey })
  })

/** The key of the history that was put aside last, as long as the person has said nothing since. */
export const historyAside = ({ key, kind, deps: { tables } }: SessionState): string | null =>
  kind === 'zun' && !tables.messages.anyFromUser(key) ? tables.sessions.lastArchive(kind) : null

/** Takes the last start over back. False when there is none, and while there is work under way. */
export const goBack = async (session: SessionState): Promise<boolean> => {
  const archiveKey = historyAside(session)
  if (archiveKey === null) return false
  return changeHistory(session, () => {
    session.record.returnHistory(archiveKey)
    session.log('session.go-back', { archive: archiveKey })
  })
}

const changeHistory = async (session: SessionState, change: () => void): Promise<boolean> => {
  const { key, deps } = session
  if (session.turn || session.phase !== 'idle' || session.held > 0 || session.waitingSlot) return false
  if (session.switching) return false
  if (session.hasChild && workingInBackground(session)) return false

  clearIdle(session)
  const childGone = retire(session)
  change()
  forgetHistory(session)
  deps.emit({ type: 'session.cleared', sessionKey: key })
  await childGone
  return true
}

const forgetHistory = (session: SessionState): void => {
  session.historyState = new HistoryState(session.key, session.deps.tables)
  session.queue = new MessageQueue()
  session.check = session.deps.permissionCheck(session.conversation)
  setTodos(session, [])
}
