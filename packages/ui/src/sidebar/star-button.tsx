/*
 * A toggle whose label, pressed state and filled star all follow from `proj.starred`, so it
 * changes only when a new project view arrives.
 */
import type { ProjectView } from '@pelmoria/contract'
import { StarIcon } from '../kit'
import { RowTool } from './row'
import { SIDEBAR_COPY } from './texts'

/**
 * `onStar` gets the project with its present mark, not the wanted one.
 */
type Props = { proj: ProjectView; onStar: (project: ProjectView) => void }

/** Marks a project as important, or removes the mark. */
export const StarButton = ({ proj, onStar }: Props) => (
  <RowTool
    label={proj.starred ? SIDEBAR_COPY.unstar(proj.name) : SIDEBAR_COPY.star(proj.name)}
    aria-pressed={proj.starred}
    onClick={() => onStar(proj)}
  >
    <StarIcon size={14} fill={proj.starred ? 'currentColor' : 'none'} />
  </RowTool>
)
