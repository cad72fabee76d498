import type { SessionView, ThreadState } from '../conversation'

/** What decides where a conversation stands in its project's list. */
export interface ListedSession
  extends Pick<
    SessionView,
    'key' | 'phase' | 'updatedAt' | 'startedAt' | 'asking' | 'background' | 'archivedAt' | 'lastTurnFailed'
  > {
  handoff?: { state: string; to?: string }
  threadOf?: { key: string; state: ThreadState }
}

/** Lists of conversations by the key of the one that they belong to. */
export type Groups<Session = ListedSession> = ReadonlyMap<string, readonly Session[]>

const LIVE: (ThreadState | undefined)[] = ['working', 'waiting', 'slot']

export const isBusy = ({ phase, background = 0 }: Pick<SessionView, 'phase' | 'background'>) =>
  phase !== 'idle' || background > 0

/** The person has to answer, or to look what went wrong. */
export const needsMe = ({ asking = 0, lastTurnFailed }: Pick<SessionView, 'asking' | 'lastTurnFailed'>) =>
  asking > 0 || lastTurnFailed

/** Put away by the person or by time, and untouched since. */
export const isArchived = (session: ListedSession) =>
  session.archivedAt !== null &&
  session.archivedAt >= session.updatedAt &&
  !needsMe(session) &&
  !isBusy(session)

/** What a thread is at; nothing for other conversations. One whose report is in may work on. */
export const threadStateNow = (session: ListedSession): ThreadState | undefined =>
  session.threadOf && stateWhile(isBusy(session), session.threadOf.state)

export const stateWhile = (busy: boolean, state: ThreadState): ThreadState =>
  busy && (state === 'done' || state === 'failed') ? 'working' : state

export const threadLive = (session: ListedSession): boolean => LIVE.includes(threadStateNow(session))
