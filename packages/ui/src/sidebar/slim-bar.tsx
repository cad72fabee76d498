/*
 * Draws the folded sidebar as one column of round buttons, from the unfold button at the top to
 * settings and quit at the bottom. It keeps no state of its own: the highlighted button follows
 * from `route`, the assistant's badge from `useZunState`, and clicks go up through the callbacks.
 * A screen cell is drawn through `IfOffered`, which hands its child what is waiting there, for the
 * label and the badge. If there are projects, they scroll in their own box while the bottom group
 * stays in place.
 */
import type { ProjectView } from '@pelmoria/contract'
import type { ComponentProps, MouseEvent } from 'react'
import { QuitButton } from '../boot/quit-button'
import { CHAT_COPY } from '../chat'
import { ChevronRightIcon, classes, rovingList, SettingsIcon, tooltip } from '../kit'
import { mainConversationId } from '../routes/route'
import { type CellsProps, IfOffered } from './screen-cells'
import { SIDEBAR_COPY } from './texts'
import { useZunState } from './use-zun-state'

type Props = CellsProps & {
  /**
   * Drawn in the order given. An empty list also leaves out the divider above it.
   */
  projects: readonly ProjectView[]
  onUnfold: (event: MouseEvent) => void
  onProject: (id: string) => void
}

/** The folded sidebar: a round button for each place, with its name as a tooltip. */
export const SlimBar = ({ client, shell, route, onRoute, cells, projects, onUnfold, onProject }: Props) => {
  // A pending question outranks work: with `asking` at 1 and `working` true the badge is
  // `bg-danger`, and `bg-info` shows only once `asking` is 0.
  const { asking, working } = useZunState(client)
  // Routes without a `projectId` give undefined, which equals no project's id, so no project is
  // highlighted.
  const currentProject = 'projectId' in route ? route.projectId : undefined
  return (
    <div
      ref={rovingList}
      className="flex min-h-0 flex-1 flex-col items-center gap-1 py-2 low:flex-[1_0_auto] low:pb-0"
    >
      <RoundButton
        label={SIDEBAR_COPY.unfoldSidebar}
        onClick={onUnfold}
        className="bg-primary text-primary-foreground"
      >
        p
        <ChevronRightIcon size={10} strokeWidth={3} className="-mr-1" />
      </RoundButton>
      <Divider />
      <RoundButton
        label={CHAT_COPY.assistant}
        current={mainConversationId(route) === 'zun'}
        badge={asking > 0 ? 'bg-danger' : working ? 'bg-info' : undefined}
        onClick={() => onRoute({ kind: 'zun' })}
      >
        {CHAT_COPY.assistant[0]}
      </RoundButton>
      {cells.map((cell) => (
        <IfOffered key={cell.route.kind} cell={cell} client={client} shell={shell}>
          {(waiting) => (
            <RoundButton
              label={waiting ? `${cell.label} · ${waiting.label}` : cell.label}
              badge={waiting && 'bg-danger'}
              current={route.kind === cell.route.kind}
              onClick={() => onRoute(cell.route)}
            >
              <cell.icon size={18} />
            </RoundButton>
          )}
        </IfOffered>
      ))}
      {projects.length > 0 && (
        <>
          <Divider />
          <div className="flex min-h-0 flex-1 flex-col gap-1 overflow-y-auto [&::-webkit-scrollbar]:hidden">
            {projects.map(({ id, name }) => (
              <RoundButton
                key={id}
                label={name}
                current={id === currentProject}
                onClick={() => onProject(id)}
              >
                {firstLetter(name)}
              </RoundButton>
            ))}
          </div>
        </>
      )}
      <div className="sticky bottom-0 mt-auto flex flex-col items-center gap-1 rounded-b-[28px] bg-background low:pb-2">
        <Divider />
        <RoundButton
          label={SIDEBAR_COPY.settings}
          data-guide="settings"
          onClick={() => onRoute({ kind: 'settings' })}
        >
          <SettingsIcon size={18} />
        </RoundButton>
        <QuitButton shell={shell} className="size-10" />
      </div>
    </div>
  )
}

/**
 * Splits by grapheme, not by code unit, so an emoji or a composed Hangul syllable stays whole:
 * "notes" gives "N". An empty name has no first segment and gives "·".
 */
const firstLetter = (name: string) =>
  [...new Intl.Segmenter('ko').segment(name)][0]?.segment.toUpperCase() ?? '·'

const Divider = () => <hr className="my-1 w-6" />

/**
 * `badge` is the colour class of the dot, not its text; without it no dot is drawn.
 */
type ButtonProps = ComponentProps<'button'> & { label: string; current?: boolean; badge?: string }

/**
 * `rest` is spread after the label, tooltip and `aria-current`, so a caller's attribute of the
 * same name wins. `className` is taken out first and replaces the hover colour instead of joining
 * it, which lets the unfold button keep its primary background.
 */
const RoundButton = ({ label, current, badge, className, children, ...rest }: ButtonProps) => (
  <button
    type="button"
    aria-label={label}
    {...tooltip(label, 'right')}
    aria-current={current ? 'page' : undefined}
    {...rest}
    className={classes(
      'relative flex size-10 shrink-0 items-center justify-center rounded-full text-sm font-semibold transition-colors',
      'focus-visible:-outline-offset-2 aria-[current=page]:bg-selected',
      className ?? 'hover:bg-muted',
    )}
  >
    {children}
    {badge && <span className={classes('absolute top-1 right-1 size-2 rounded-full', badge)} />}
  </button>
)
