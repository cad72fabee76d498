import type { SessionView } from '@pelmoria/contract'
import { type Groups, isBusy, threadLive } from '../threads'

/** So many conversations of a project stand in its list whatever they do. */
export const ALWAYS_SHOWN = 5
const NONE: Groups = new Map()

/** The person has to answer, or to look what went wrong. */
export const needsMe = ({ asking = 0, lastTurnFailed }: SessionView) => asking > 0 || lastTurnFailed

/** Put away by the person or by time, and untouched since. */
export const isArchived = (session: SessionView) =>
  session.archivedAt !== null &&
  session.archivedAt >= session.updatedAt &&
  !needsMe(session) &&
  !isBusy(session)

const waitingThread = (thread: SessionView) => needsMe(thread) || thread.threadOf?.state === 'waiting'

/** What waits for the person, what works, and the rest; each with its threads and with those that it carries on. */
const rankOf = (session: SessionView, threads: Groups, earlier: Groups): number => {
  const chain = [session, ...(earlier.get(session.key) ?? [])]
  const kids = chain.flatMap(({ key }) => threads.get(key) ?? [])
  if (chain.some(needsMe) || kids.some(waitingThread)) return 0
  return chain.some(isBusy) || kids.some(threadLive) ? 1 : 2
}

/** First what waits for the person, then what works, then the rest; the latest first in each. */
export const sessionOrder = (
  sessions: readonly SessionView[],
  threads: Groups = NONE,
  earlier: Groups = NONE,
): SessionView[] =>
  sessions
    .map((session) => ({
      session,
      rank: rankOf(session, threads, earlier),
      touched: Math.max(...[session, ...(earlier.get(session.key) ?? [])].map(({ updatedAt }) => updatedAt)),
    }))
    .sort((a, b) => a.rank - b.rank || b.touched - a.touched)
    .map(({ session }) => session)

/** What a project's list shows before the person asks for all: nothing that lives is ever hidden. */
export const shownSessions = (
  sessions: readonly SessionView[],
  currentKey?: string,
  threads: Groups = NONE,
  earlier: Groups = NONE,
): SessionView[] =>
  sessionOrder(sessions, threads, earlier).filter(
    (session, place) =>
      place < ALWAYS_SHOWN || rankOf(session, threads, earlier) < 2 || session.key === currentKey,
  )
