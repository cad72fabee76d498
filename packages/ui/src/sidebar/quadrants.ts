import type { ProjectView } from '@pelmoria/contract'

/** The four ways in which a project can matter, in the order in which they are shown. */
export const QUADRANTS = [
  { id: 'now', starred: true, urgent: true },
  { id: 'plan', starred: true, urgent: false },
  { id: 'quick', starred: false, urgent: true },
  { id: 'later', starred: false, urgent: false },
] as const

export type Quadrant = (typeof QUADRANTS)[number]

export const quadrantOf = ({
  starred,
  urgent,
}: Partial<Pick<ProjectView, 'starred' | 'urgent'>>): Quadrant['id'] => {
  if (starred) return urgent ? 'now' : 'plan'
  return urgent ? 'quick' : 'later'
}
