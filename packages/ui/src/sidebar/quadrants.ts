import type { ProjectView } from '@pelmoria/contract'

/** The four ways in which a project can matter, in the order in which they are shown. */
export const QUADRANTS = [
  { id: 'now', starred: true, urgent: true },
  { id: 'plan', starred: true, urgent: false },
  { id: 'quick', starred: false, urgent: true },
  { id: 'later', starred: false, urgent: false },
] as const

export type Quadrant = (typeof QUADRANTS)[number]

/** An older PC's projects lack one mark or both. */
type Marks = Partial<Pick<ProjectView, 'starred' | 'urgent'>>

export const quadrantOf = ({ starred, urgent }: Marks): Quadrant['id'] => {
  if (starred) return urgent ? 'now' : 'plan'
  return urgent ? 'quick' : 'later'
}

/** Whether the move changes something, and only marks that the project's PC knows. */
export const canPlace = (project: Marks, to: Quadrant): boolean =>
  quadrantOf(project) !== to.id &&
  (project.starred !== undefined || !to.starred) &&
  (project.urgent !== undefined || !to.urgent)

/** The first mark that the PC of these projects does not know. */
export const unknownMark = (projects: readonly Marks[]) =>
  (['starred', 'urgent'] as const).find((mark) => projects.every((project) => project[mark] === undefined))
