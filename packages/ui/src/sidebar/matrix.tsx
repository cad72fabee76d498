import type { ProjectView } from '@pelmoria/contract'
import { classes, tooltip } from '../kit'
import { QUADRANTS, type Quadrant, quadrantOf } from './quadrants'
import { SIDEBAR_COPY } from './texts'
import type { usePlacing } from './use-placing'

type Props = {
  projects: readonly ProjectView[]
  chosen: Quadrant | null
  onChoose: (quadrant: Quadrant) => void
  dropProps: ReturnType<typeof usePlacing>['dropProps']
}

/** The number of projects in each quadrant. A tile filters the list by its quadrant and accepts dropped projects. */
export const Matrix = ({ projects, chosen, onChoose, dropProps }: Props) => {
  const tile = (quadrant: Quadrant) => {
    const { name, hint } = SIDEBAR_COPY.quadrants[quadrant.id]
    return (
      <button
        key={quadrant.id}
        type="button"
        aria-pressed={chosen === quadrant}
        {...tooltip(SIDEBAR_COPY.quadrantDrop(hint))}
        onClick={() => onChoose(quadrant)}
        {...dropProps(quadrant)}
        className={classes(
          'flex h-9 items-center justify-between rounded-lg border border-transparent px-2.5 text-xs transition-colors',
          'hover:border-border aria-pressed:border-foreground data-drop:border-accent-text',
          quadrant.id === 'now' ? 'bg-accent-soft font-medium' : 'bg-muted',
          quadrant.id !== 'later' && 'text-foreground',
        )}
      >
        {name}
        <span className="tabular-nums">
          {projects.filter((project) => quadrantOf(project) === quadrant.id).length}
        </span>
      </button>
    )
  }
  const [now, plan, quick, later] = QUADRANTS
  return (
    <fieldset
      aria-label={SIDEBAR_COPY.matrix}
      className="mb-1 grid grid-cols-[auto_1fr_1fr] items-center gap-1 pl-3 text-xs text-muted-foreground"
    >
      <span />
      <span className="text-center">{SIDEBAR_COPY.urgent}</span>
      <span className="text-center">{SIDEBAR_COPY.notUrgent}</span>
      <span className="pr-1">{SIDEBAR_COPY.important}</span>
      {tile(now)}
      {tile(plan)}
      <span className="pr-1">{SIDEBAR_COPY.lessImportant}</span>
      {tile(quick)}
      {tile(later)}
    </fieldset>
  )
}
