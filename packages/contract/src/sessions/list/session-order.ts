import { type Groups, isBusy, type ListedSession, needsMe, threadLive } from './listed-session'

/** How many rows of a project's list are always shown. */
export const ALWAYS_SHOWN = 5
const NONE: Groups<never> = new Map()

const waitingThread = (thread: ListedSession) => needsMe(thread) || thread.threadOf?.state === 'waiting'

/** The ranks by which the list is sorted. */
const [WAITING, WORKING, IDLE] = [0, 1, 2]

/** Whether a conversation waits for the person or works. Its threads and the conversations that it continues count too. */
const rankOf = (session: ListedSession, threads: Groups, earlier: Groups): number => {
  const chain = [session, ...(earlier.get(session.key) ?? [])]
  const kids = chain.flatMap(({ key }) => threads.get(key) ?? [])
  if (chain.some(needsMe) || kids.some(waitingThread)) return WAITING
  return chain.some(isBusy) || kids.some(threadLive) ? WORKING : IDLE
}

interface Ranked<Session> {
  session: Session
  rank: number
  lastUsedAt: number
}

const ranked = <Session extends ListedSession>(
  sessions: readonly Session[],
  threads: Groups,
  earlier: Groups,
): Ranked<Session>[] =>
  sessions
    .map((session) => {
      const continued = earlier.get(session.key) ?? []
      const lastUsedAt = Math.max(session.updatedAt, ...continued.map(({ updatedAt }) => updatedAt))
      return { session, rank: rankOf(session, threads, earlier), lastUsedAt }
    })
    .sort((a, b) => a.rank - b.rank || b.lastUsedAt - a.lastUsedAt)

/** Conversations that wait for the person, then working ones, then the rest; last used first in each group. */
export const sessionOrder = <Session extends ListedSession>(
  sessions: readonly Session[],
  threads: Groups = NONE,
  earlier: Groups = NONE,
): Session[] => ranked(sessions, threads, earlier).map(({ session }) => session)

/** The first rows of a project's list, and below them every active conversation and the open one. */
export const shownSessions = <Session extends ListedSession>(
  sessions: readonly Session[],
  currentKey?: string,
  threads: Groups = NONE,
  earlier: Groups = NONE,
  limit = ALWAYS_SHOWN,
): Session[] =>
  ranked(sessions, threads, earlier)
    .filter(({ session, rank }, place) => place < limit || rank < IDLE || session.key === currentKey)
    .map(({ session }) => session)
