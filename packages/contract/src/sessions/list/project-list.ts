import { splitHandoffs } from './handoff-chains'
import { type Groups, isArchived, type ListedSession, needsMe } from './listed-session'
import { ALWAYS_SHOWN, shownSessions } from './session-order'
import { shownThreads, splitThreads } from './thread-lists'

export interface ListRange {
  /** This many rows are listed even if their conversations are idle. */
  limit?: number
  /** The conversation on screen, which is always in the list. */
  current?: string
}

/** The number of conversations that a list leaves out. */
export interface LeftOut {
  /** Conversations beyond the list's limit. */
  hidden: number
  archived: number
}

/** A project's conversations as the sidebar lists them. */
export const projectList = <Session extends ListedSession>(
  sessions: readonly Session[],
  { limit = ALWAYS_SHOWN, current }: ListRange,
) => {
  const listed = sessions.filter((session) => session.key === current || !isArchived(session))
  const { top: unthreaded, threads } = splitThreads(listed)
  const { top, earlier } = splitHandoffs(unthreaded)
  /** The open conversation, or its coordinator when it is a thread. */
  const currentTop = topKeyOf(threads, current)
  const rows = shownSessions(top, topKeyOf(earlier, currentTop), threads, earlier, limit)
  return {
    rows,
    threads,
    earlier,
    currentTop,
    hidden: top.length - rows.length,
    archived: sessions.length - listed.length,
  }
}

/** The key of the conversation whose group contains `key`; `key` itself if no group does. */
const topKeyOf = (groups: Groups, key?: string) =>
  [...groups].find(([, list]) => list.some((session) => session.key === key))?.[0] ?? key

/** The conversations that are needed to draw a project's list, and the number of the others. */
export const neededForList = <Session extends ListedSession>(
  sessions: readonly Session[],
  range: ListRange,
): { needed: Session[] } & LeftOut => {
  const { rows, threads, earlier, hidden, archived } = projectList(sessions, range)
  const needed = rows
    .flatMap((session) => [session, ...(earlier.get(session.key) ?? [])])
    .flatMap((session) => {
      const own = threads.get(session.key) ?? []
      const shown = new Set(shownThreads(session.key, own, range.current))
      // A hidden thread that failed still moves its coordinator up in the list.
      return [session, ...own.filter((thread) => shown.has(thread) || needsMe(thread))]
    })
  return { needed, hidden, archived }
}
