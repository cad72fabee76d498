import type { ProjectView } from '@pelmoria/contract'
import type { Conversations } from './conversations'

/** Projects by their latest activity; equal ones stay in the engine's order. */
export const projectOrder = (projects: readonly ProjectView[], conversations: Conversations) => {
  const activeAt = ({ id, lastActiveAt }: ProjectView) =>
    Math.max(lastActiveAt ?? 0, ...(conversations.get(id) ?? []).map(({ updatedAt }) => updatedAt))
  return projects.toSorted((a, b) => activeAt(b) - activeAt(a))
}
