import { type Groups, isBusy, type ListedSession, needsMe, threadLive } from './listed-session'

/** So many conversations of a project stand in its list whatever they do. */
export const ALWAYS_SHOWN = 5
const NONE: Groups<never> = new Map()

const waitingThread = (thread: ListedSession) => needsMe(thread) || thread.threadOf?.state === 'waiting'

/** What waits for the person, what works, and the rest; each with its threads and with those that it carries on. */
const rankOf = (session: ListedSession, threads: Groups, earlier: Groups): number => {
  const chain = [session, ...(earlier.get(session.key) ?? [])]
  const kids = chain.flatMap(({ key }) => threads.get(key) ?? [])
  if (chain.some(needsMe) || kids.some(waitingThread)) return 0
  return chain.some(isBusy) || kids.some(threadLive) ? 1 : 2
}

interface Placed<Session> {
  session: Session
  rank: number
  touched: number
}

const placed = <Session extends ListedSession>(
  sessions: readonly Session[],
  threads: Groups,
  earlier: Groups,
): Placed<Session>[] =>
  sessions
    .map((session) => {
      const carriedOn = earlier.get(session.key) ?? []
      const touched = Math.max(session.updatedAt, ...carriedOn.map(({ updatedAt }) => updatedAt))
      return { session, rank: rankOf(session, threads, earlier), touched }
    })
    .sort((a, b) => a.rank - b.rank || b.touched - a.touched)

/** First what waits for the person, then what works, then the rest; the latest first in each. */
export const sessionOrder = <Session extends ListedSession>(
  sessions: readonly Session[],
  threads: Groups = NONE,
  earlier: Groups = NONE,
): Session[] => placed(sessions, threads, earlier).map(({ session }) => session)

/** The first conversations of a project's list. What lives and what is on screen is among them, wherever it stands. */
export const shownSessions = <Session extends ListedSession>(
  sessions: readonly Session[],
  currentKey?: string,
  threads: Groups = NONE,
  earlier: Groups = NONE,
  limit = ALWAYS_SHOWN,
): Session[] =>
  placed(sessions, threads, earlier)
    .filter(({ session, rank }, place) => place < limit || rank < 2 || session.key === currentKey)
    .map(({ session }) => session)
