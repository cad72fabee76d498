import type { SessionView, ThreadState } from '@pelmoria/contract'

/** Lists of conversations by the key of the one that they belong to. */
export type Groups = ReadonlyMap<string, readonly SessionView[]>

const LIVE: (ThreadState | undefined)[] = ['working', 'waiting', 'slot']

export const isBusy = ({ phase, background = 0 }: Pick<SessionView, 'phase' | 'background'>) =>
  phase !== 'idle' || background > 0

/** Other conversations may work for it. */
export const isCoordinatorView = (session: SessionView | null): boolean => session?.coordinator === true

/** What a thread is at; nothing for other conversations. One whose report is in may work on. */
export const threadStateNow = (session: SessionView): ThreadState | undefined =>
  session.threadOf && stateWhile(isBusy(session), session.threadOf.state)

export const stateWhile = (busy: boolean, state: ThreadState): ThreadState =>
  busy && (state === 'done' || state === 'failed') ? 'working' : state

export const threadLive = (session: SessionView): boolean => LIVE.includes(threadStateNow(session))

const needsLook = (session: SessionView): boolean =>
  threadLive(session) || threadStateNow(session) === 'failed' || (session.asking ?? 0) > 0

/** Puts threads below their coordinators, the oldest first. All others stay at the top, as they are listed. */
export const splitThreads = (
  sessions: readonly SessionView[],
): { top: SessionView[]; threads: Map<string, SessionView[]> } => {
  const keys = new Set(sessions.map(({ key }) => key))
  const coordinatorOf = ({ key, threadOf }: SessionView) =>
    threadOf && threadOf.key !== key && keys.has(threadOf.key) ? threadOf.key : null
  const since = ({ startedAt, updatedAt }: SessionView) => startedAt ?? updatedAt

  const threads = new Map<string, SessionView[]>()
  for (const thread of sessions.toSorted((a, b) => since(a) - since(b))) {
    const coordinator = coordinatorOf(thread)
    if (coordinator !== null) threads.set(coordinator, [...(threads.get(coordinator) ?? []), thread])
  }
  return { top: sessions.filter((session) => coordinatorOf(session) === null), threads }
}

/** All threads of the coordinator while one of them or it is on screen, else those worth a look. */
export const shownThreads = (
  coordinator: string,
  threads: readonly SessionView[],
  currentKey?: string,
): readonly SessionView[] => {
  const inView = [coordinator, ...threads.map(({ key }) => key)].some((key) => key === currentKey)
  return inView ? threads : threads.filter(needsLook)
}
