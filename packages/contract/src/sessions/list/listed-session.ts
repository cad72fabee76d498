import type { SessionView, ThreadState } from '../conversation'

/** The fields that decide a conversation's place in its project's list. */
export interface ListedSession
  extends Pick<
    SessionView,
    'key' | 'phase' | 'updatedAt' | 'startedAt' | 'asking' | 'background' | 'archivedAt' | 'lastTurnFailed'
  > {
  handoff?: { state: string; to?: string }
  threadOf?: { key: string; state: ThreadState }
}

/** Conversations grouped by the key of the one they belong to. */
export type Groups<Session = ListedSession> = ReadonlyMap<string, readonly Session[]>

const ACTIVE_STATES: (ThreadState | undefined)[] = ['working', 'waiting', 'slot']

export const isBusy = ({ phase, background = 0 }: Pick<SessionView, 'phase' | 'background'>) =>
  phase !== 'idle' || background > 0

/** The person has to answer an approval, or to check a failure. */
export const needsMe = ({ asking = 0, lastTurnFailed }: Pick<SessionView, 'asking' | 'lastTurnFailed'>) =>
  asking > 0 || lastTurnFailed

/** Archived by the person or automatically, and not used since. */
export const isArchived = (session: ListedSession) =>
  session.archivedAt !== null &&
  session.archivedAt >= session.updatedAt &&
  !needsMe(session) &&
  !isBusy(session)

/**
 * A thread's current state; undefined for other conversations. A thread that has reported its result may still be
 * working.
 */
export const threadStateNow = (session: ListedSession): ThreadState | undefined =>
  session.threadOf && currentThreadState(isBusy(session), session.threadOf.state)

export const currentThreadState = (busy: boolean, state: ThreadState): ThreadState =>
  busy && (state === 'done' || state === 'failed') ? 'working' : state

export const threadLive = (session: ListedSession): boolean => ACTIVE_STATES.includes(threadStateNow(session))
