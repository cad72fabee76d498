/*
 * Offers the list views as a row of buttons. It is controlled: `view` decides which button is
 * pressed, and a click only reports an id to `onChoose`, even for the view already chosen.
 */
import { SlideThumb } from '../kit'
import { UI } from '../texts'
import type { SidebarView } from './use-sidebar-view'

const VIEWS: [SidebarView, string][] = [
  ['priority', UI.viewPriority],
  ['project', UI.viewProject],
]

type Props = { view: SidebarView; onChoose: (view: SidebarView) => void }

/**
 * `aria-pressed` also drives the text colour through the `aria-pressed:` class, so the two cannot
 * disagree.
 */
export const ViewSwitch = ({ view, onChoose }: Props) => (
  <fieldset aria-label={UI.view} className="relative flex rounded-full bg-muted p-0.5">
    <SlideThumb className="rounded-full bg-selected" />
    {VIEWS.map(([id, name]) => (
      <button
        key={id}
        type="button"
        aria-pressed={view === id}
        onClick={() => onChoose(id)}
        className="h-7 rounded-full px-3 text-xs font-medium text-muted-foreground aria-pressed:text-foreground"
      >
        {name}
      </button>
    ))}
  </fieldset>
)
