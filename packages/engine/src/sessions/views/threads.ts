import type { SessionView, ThreadState, ThreadView } from '@pelmoria/contract'
import type { SessionState } from '../state/session-state'
import type { SessionTables, Thread } from '../tables'
import { SESSION_TEXTS } from '../texts'

/** The tag of turns in which a thread works for its coordinator. */
export const threadTag = (id: string): string => `thread:${id}`

/** The fields that tell whether the conversation is a thread or may have threads of its own. */
export const threadFields = (
  session: SessionState,
): Pick<SessionView, 'coordinator' | 'tags' | 'threadOf'> => {
  const { kind, key, deps } = session
  if (kind !== 'project') return {}
  const thread = deps.tables.threads.of(key)
  if (!thread) return { coordinator: true, ...(!session.lacks('coordinator') && { tags: true }) }
  if (thread.coordinator === null || thread.removedAt !== null) return {}
  const coordinator = deps.tables.sessions.get(thread.coordinator)
  if (!coordinator) return {}
  const { title, project_id: projectId } = coordinator
  return {
    threadOf: {
      key: thread.coordinator,
      title: title ?? SESSION_TEXTS.coordinator,
      state: stateOf(thread, session),
      ...(projectId !== null && { projectId }),
    },
  }
}

/** The title that the coordinator gave to the work; null when the conversation is no thread. */
export const threadTitle = ({ key, deps }: SessionState): string | null => {
  const thread = deps.tables.threads.of(key)
  return thread && thread.coordinator !== null && thread.removedAt === null ? thread.title : null
}

/** The threads of a coordinator, in the order of their creation. A thread that is not loaded is idle. */
export const threadsOf = (
  { key, deps }: SessionState,
  loaded: (key: string) => SessionState | undefined,
): ThreadView[] =>
  deps.tables.threads.openedBy(key).map((thread) => {
    const { id, title, projectId } = thread
    const exists = thread.removedAt === null
    const session = exists ? loaded(thread.key) : undefined
    return {
      id,
      key: thread.key,
      title,
      state: session ? stateOf(thread, session) : stateWhenIdle(thread, deps.tables),
      asking: exists ? deps.approvals.pending(thread.key).length : 0,
      brief: (exists && deps.briefOf?.(thread.key)) || null,
      lastReportAt: deps.tables.threads.lastReport(id)?.at ?? null,
      busy: session?.busyNow === true,
      projectId,
    }
  })

const stateOf = (thread: Thread, session: SessionState): ThreadState => {
  if (thread.removedAt !== null || !session.hasTag(threadTag(thread.id))) {
    return stateWhenIdle(thread, session.deps.tables)
  }
  if (session.waitsForSlot) return 'slot'
  return session.cards.length > 0 ? 'waiting' : 'working'
}

/** The state of a thread without work. */
const stateWhenIdle = ({ id, removedAt }: Thread, { threads }: SessionTables): ThreadState =>
  removedAt === null ? stateFromReport(threads.lastReport(id)?.status ?? null) : 'removed'

/** The state of a thread that is not working for its coordinator, derived from its latest report. */
export const stateFromReport = (lastReport: string | null): ThreadState =>
  lastReport === null || lastReport === 'failed' ? 'failed' : 'done'
