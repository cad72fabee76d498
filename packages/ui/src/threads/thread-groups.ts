import { currentThreadState, type ThreadState, type ThreadView } from '@pelmoria/contract'

const THREAD_GROUPS = ['waiting', 'working', 'done', 'failed'] as const
type ThreadGroup = (typeof THREAD_GROUPS)[number]

/** A thread may still be working after it has reported. */
export const threadViewState = ({ busy, state }: ThreadView): ThreadState => currentThreadState(busy, state)

/**
 * The group that lists the thread. "waiting" includes threads with an open approval, and finished ones that need the
 * person. Null for a removed thread.
 */
const threadGroup = (thread: ThreadView): ThreadGroup | null => {
  const state = threadViewState(thread)
  if (state === 'removed') return null
  if (thread.asking > 0 || (state === 'done' && thread.brief?.needsMe)) return 'waiting'
  return state === 'slot' ? 'working' : state
}

export const groupThreads = (threads: readonly ThreadView[]): { group: ThreadGroup; list: ThreadView[] }[] =>
  THREAD_GROUPS.map((group) => ({
    group,
    list: threads.filter((thread) => threadGroup(thread) === group),
  })).filter(({ list }) => list.length > 0)
