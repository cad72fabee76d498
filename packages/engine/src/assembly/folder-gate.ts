import { fields } from '@pelmoria/contract'
import { mayBeAway, wakeDrive } from '../core'
import { SESSION_TEXTS, type SessionManager } from '../sessions'

/**
 * Wakes the drive of a conversation's folder before a method reads the folder. Methods with a `sessionKey` then fail if
 * the drive is unreachable. "session.send" does not fail here: the conversation itself reports the problem.
 */
export const folderGate =
  (sessions: Pick<SessionManager, 'get'>) =>
  (method: string, params: unknown): Promise<void> | undefined => {
    const { sessionKey, key } = fields(params)
    const isMessage = method === 'session.send'
    const about = isMessage ? key : sessionKey
    const isProject = typeof about === 'string' && about.startsWith('project:')
    const folder = isProject ? sessions.get(about)?.cwd : undefined
    if (folder === undefined || !mayBeAway(folder)) return undefined
    return wakeDrive(folder).then((reachable) => {
      if (!reachable && !isMessage) throw new Error(SESSION_TEXTS.folderMissing)
    })
  }
