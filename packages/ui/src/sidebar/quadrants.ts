import type { ProjectView } from '@pelmoria/contract'

/** The four combinations of important and urgent, in display order. */
export const QUADRANTS = [
  { id: 'now', starred: true, urgent: true },
  { id: 'plan', starred: true, urgent: false },
  { id: 'quick', starred: false, urgent: true },
  { id: 'later', starred: false, urgent: false },
] as const

export type Quadrant = (typeof QUADRANTS)[number]

/** Projects of an older PC lack one or both fields. */
type Marks = Partial<Pick<ProjectView, 'starred' | 'urgent'>>

export const quadrantOf = ({ starred, urgent }: Marks): Quadrant['id'] => {
  if (starred) return urgent ? 'now' : 'plan'
  return urgent ? 'quick' : 'later'
}

/** Whether the move changes anything, and only fields that the project's PC supports. */
export const canPlace = (project: Marks, to: Quadrant): boolean =>
  quadrantOf(project) !== to.id &&
  (project.starred !== undefined || !to.starred) &&
  (project.urgent !== undefined || !to.urgent)

/** The first field that the PC of these projects does not support. */
export const unsupportedMark = (projects: readonly Marks[]) =>
  (['starred', 'urgent'] as const).find((mark) => projects.every((project) => project[mark] === undefined))
