import { addToGroup } from '../../common'
import { type ListedSession, threadLive, threadStateNow } from './listed-session'

const isActiveOrNeedsPerson = (session: ListedSession): boolean =>
  threadLive(session) || threadStateNow(session) === 'failed' || (session.asking ?? 0) > 0

/** Groups threads below their coordinators, oldest first. All others stay at the top in their order. */
export const splitThreads = <Session extends ListedSession>(
  sessions: readonly Session[],
): { top: Session[]; threads: Map<string, Session[]> } => {
  const keys = new Set(sessions.map(({ key }) => key))
  const coordinatorOf = ({ key, threadOf }: ListedSession) =>
    threadOf && threadOf.key !== key && keys.has(threadOf.key) ? threadOf.key : null
  const startTime = ({ startedAt, updatedAt }: ListedSession) => startedAt ?? updatedAt

  const top: Session[] = []
  const threads = new Map<string, Session[]>()
  for (const session of sessions) {
    const coordinator = coordinatorOf(session)
    if (coordinator === null) top.push(session)
    else addToGroup(threads, coordinator, session)
  }
  for (const list of threads.values()) list.sort((a, b) => startTime(a) - startTime(b))
  return { top, threads }
}

/**
 * All threads while the coordinator or one of them is open, otherwise only those that work, failed or wait for the
 * person.
 */
export const shownThreads = <Session extends ListedSession>(
  coordinator: string,
  threads: readonly Session[],
  currentKey?: string,
): readonly Session[] => {
  const isOpen = [coordinator, ...threads.map(({ key }) => key)].some((key) => key === currentKey)
  return isOpen ? threads : threads.filter(isActiveOrNeedsPerson)
}
