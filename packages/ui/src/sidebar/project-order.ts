import type { ProjectView } from '@pelmoria/contract'
import type { Conversations } from './conversation-store'

/** Projects by their latest activity; equal ones stay in the engine's order. */
export const projectOrder = (projects: readonly ProjectView[], lists: Conversations) => {
  const activeAt = ({ id, lastActiveAt }: ProjectView) =>
    Math.max(lastActiveAt ?? 0, ...(lists.get(id)?.sessions ?? []).map(({ updatedAt }) => updatedAt))
  return projects.toSorted((a, b) => activeAt(b) - activeAt(a))
}
