import type { SessionView } from '@pelmoria/contract'

/** The known conversations of each project, by its id. */
export type Conversations = ReadonlyMap<string, readonly SessionView[]>

export const withSession = (known: Conversations, session: SessionView): Conversations => {
  if (session.projectId === null) return known
  const list = known.get(session.projectId) ?? []
  const others = list.filter(({ key }) => key !== session.key)
  return new Map(known).set(session.projectId, [session, ...others])
}

export const withoutSession = (known: Conversations, key: string): Conversations =>
  new Map([...known].map(([id, list]) => [id, list.filter((session) => session.key !== key)]))

/** Takes in an engine's list, save for conversations of which events have told since it was asked for. */
export const withAnswer = (
  known: Conversations,
  projectId: string,
  answer: readonly SessionView[],
  toldSince: (key: string) => boolean,
): Conversations =>
  new Map(known).set(projectId, [
    ...(known.get(projectId) ?? []).filter(({ key }) => toldSince(key)),
    ...answer.filter(({ key }) => !toldSince(key)),
  ])
