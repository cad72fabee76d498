import type { ProjectView } from '@pelmoria/contract'
import { type ReactNode, useState } from 'react'
import { classes, FoldMark } from '../kit'
import { Matrix } from './matrix'
import { QUADRANTS, type Quadrant, quadrantOf, unsupportedMark } from './quadrants'
import { SIDEBAR_COPY } from './texts'
import { type DragProps, usePlacing } from './use-placing'

type Props = {
  projects: readonly ProjectView[]
  /** The project of the conversation on screen. It is shown even if its quadrant is folded. */
  currentId?: string
  /** Another project that is shown even if its quadrant is folded. */
  reveal?: string
  renderProject: (project: ProjectView, drag: DragProps) => ReactNode
  onPlace: (project: ProjectView, quadrant: Quadrant) => void
}

/** The projects by importance and urgency. */
export const PriorityList = ({ projects, currentId, reveal, renderProject, onPlace }: Props) => {
  const [chosen, setChosen] = useState<Quadrant | null>(null)
  const [laterOpen, setLaterOpen] = useState(false)
  const { accepts, dragProps, dropProps } = usePlacing(onPlace)
  const unknown = unsupportedMark(projects)

  const choose = (quadrant: Quadrant) => {
    setChosen(chosen === quadrant ? null : quadrant)
    if (quadrant.id === 'later') setLaterOpen(true)
  }

  const section = (quadrant: Quadrant) => {
    const inside = projects.filter((project) => quadrantOf(project) === quadrant.id)
    if (inside.length === 0 && chosen !== quadrant && !accepts(quadrant)) return null
    const foldable = quadrant.id === 'later' && chosen !== quadrant
    const shown =
      foldable && !laterOpen ? inside.filter(({ id }) => id === currentId || id === reveal) : inside
    const { name } = SIDEBAR_COPY.quadrants[quadrant.id]
    return (
      <section
        key={quadrant.id}
        aria-label={name}
        {...dropProps(quadrant)}
        className="mt-1 rounded-lg outline-accent-text data-drop:outline-1"
      >
        <div className="relative flex h-7 items-center gap-1.5 px-3 text-xs text-muted-foreground">
          <h3 className={classes('font-medium', quadrant.id === 'now' && 'text-accent-text')}>{name}</h3>
          <span className="flex-1 tabular-nums">{inside.length}</span>
          {chosen && (
            <button type="button" onClick={() => setChosen(null)} className="hover:text-foreground">
              {SIDEBAR_COPY.showAll}
            </button>
          )}
          {foldable && inside.length > 0 && (
            <button
              type="button"
              aria-label={name}
              aria-expanded={laterOpen}
              onClick={() => setLaterOpen(!laterOpen)}
              // Make the whole line clickable, so that it is easily found: after a restart, new projects are hidden in
              // this folded section.
              className="after:absolute after:inset-0 hover:text-foreground"
            >
              <FoldMark open={laterOpen} />
            </button>
          )}
        </div>
        {inside.length === 0 && (
          <p className="px-3 pb-2 text-xs text-muted-foreground">{SIDEBAR_COPY.quadrantEmpty}</p>
        )}
        {shown.map((project) => renderProject(project, dragProps(project)))}
      </section>
    )
  }

  return (
    <>
      <Matrix projects={projects} chosen={chosen} onChoose={choose} dropProps={dropProps} />
      {unknown && (
        <p className="px-3 py-2 text-xs text-muted-foreground">{SIDEBAR_COPY.unknownMark[unknown]}</p>
      )}
      {(chosen ? [chosen] : QUADRANTS).map(section)}
    </>
  )
}
