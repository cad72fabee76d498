import { stateWhile, type ThreadState, type ThreadView } from '@pelmoria/contract'

const THREAD_GROUPS = ['waiting', 'working', 'done', 'failed'] as const
type ThreadGroup = (typeof THREAD_GROUPS)[number]

/** One whose report is in may work on. */
export const threadViewState = ({ busy, state }: ThreadView): ThreadState => stateWhile(busy, state)

/** Where the thread is listed: what waits for the person comes first. A removed one is not. */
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
