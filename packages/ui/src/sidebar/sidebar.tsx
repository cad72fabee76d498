import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import {
  type Dispatch,
  type ReactNode,
  type SetStateAction,
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import { GithubImportSheet } from '../github/entry'
import { Confirm, classes, isByKey, usePageStore } from '../kit'
import { useHidingSupported, useOfficeView } from '../office'
import type { Route } from '../routes/route'
import type { ScreenCell } from '../routes/screen-cell'
import { projectOrder } from './project-order'
import { SlimBar } from './slim-bar'
import { SIDEBAR_COPY } from './texts'
import { useConversations } from './use-conversations'
import { useFold } from './use-fold'
import { useOpenedChains } from './use-opened-chains'
import { useSidebarActions } from './use-sidebar-actions'
import { WideBar } from './wide-bar'

/** Asks the sidebar to unfold a project. A higher `seq` repeats the request. */
export type ExpandRequest = { projectId: string; seq: number }

type Props = {
  client: EngineClient
  shell?: DesktopShell
  route: Route
  onRoute: Dispatch<SetStateAction<Route>>
  /** Undefined until the engine has answered. */
  projects?: readonly ProjectView[]
  /** Why the projects could not be loaded. */
  problem?: string
  expand?: ExpandRequest
  cells: readonly ScreenCell[]
  /** Whether the bar can be folded. If not, its container decides the width. */
  collapsible: boolean
  /** Shown beside the product's name. */
  pcPicker?: ReactNode
  /** Shown under the screen cells. */
  rooms?: ReactNode
  /** Shown at the foot of the unfolded bar. */
  footer: ReactNode
}

/** The list of all conversations, which folds into a slim bar. */
export const Sidebar = ({
  client,
  shell,
  route,
  onRoute,
  projects,
  problem,
  expand,
  cells,
  collapsible,
  pcPicker,
  rooms,
  footer,
}: Props) => {
  const conversations = useConversations(client, 'key' in route ? route : undefined)
  const { lists } = usePageStore(conversations)
  const actions = useSidebarActions({ client, shell, route, onRoute, conversations })
  const { folded, slim, moving, hasMoved, ...fold } = useFold(collapsible)
  const chains = useOpenedChains()
  // Kept here, since the wide bar unmounts when the window becomes narrow.
  const [importing, setImporting] = useState(false)
  const ordered = projects && projectOrder(projects, lists)
  const office = useOfficeView(client)
  const hidden = office?.hiddenProjects ?? []
  const canHide = useHidingSupported(client, office?.team)
  const shared = { client, shell, route, onRoute, cells }

  const openProject = (id: string) => {
    fold.unfoldAtOnce()
    actions.reveal(id)
  }
  const reveal = useEffectEvent(openProject)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `seq` repeats the request
  useEffect(() => {
    if (expand) reveal(expand.projectId)
  }, [expand?.projectId, expand?.seq])

  // After the effect above, so that in a narrow window the bar ends up folded and the new screen visible.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each navigation counts
  useEffect(fold.foldIfNarrow, [route])

  // Folding or unfolding replaces the sidebar's content. If it was done by keyboard, the focus moves into the new
  // content.
  const toggledByKey = useRef(false)
  const rememberIfByKey = (start: () => void) => () => {
    toggledByKey.current = isByKey()
    start()
  }
  const focusNewBar = useCallback((bar: HTMLElement | null) => {
    if (bar && toggledByKey.current) bar.querySelector('button')?.focus()
    if (bar) toggledByKey.current = false
  }, [])

  return (
    <nav
      data-sidebar
      aria-label={SIDEBAR_COPY.conversations}
      onTransitionEnd={({ target, currentTarget, propertyName }) => {
        if (target === currentTarget && propertyName === 'width') fold.finishAnimation()
      }}
      className={classes(
        'flex shrink-0 flex-col border border-border bg-background',
        'transition-[width,margin,border-radius] duration-morph ease-morph',
        slim ? 'mx-0.5 my-1 w-14 rounded-[28px]' : 'w-64 rounded-2xl',
        moving && 'overflow-hidden',
      )}
    >
      <div
        key={String(folded)}
        ref={focusNewBar}
        inert={moving}
        className={classes(
          // A fixed width, so that the content keeps its layout while the bar's width is animated.
          'flex min-h-0 flex-1 flex-col rounded-[inherit] transition-opacity low:overflow-y-auto low:[scrollbar-width:none]',
          collapsible && (folded ? 'w-13.5 low:scroll-pb-27' : 'w-63.5'),
          moving && 'opacity-0',
          hasMoved && 'starting:opacity-0',
        )}
      >
        {folded ? (
          <SlimBar
            {...shared}
            projects={ordered?.filter(({ id }) => !hidden.includes(id)) ?? []}
            onUnfold={rememberIfByKey(fold.unfold)}
            onProject={openProject}
          />
        ) : (
          <WideBar
            {...shared}
            projects={ordered}
            conversations={conversations}
            problem={actions.problem ?? problem}
            actions={actions}
            footer={footer}
            chains={chains}
            hidden={canHide && shell ? hidden : undefined}
            pcPicker={pcPicker}
            rooms={rooms}
            onImport={() => setImporting(true)}
            onFold={collapsible ? rememberIfByKey(fold.fold) : undefined}
          />
        )}
      </div>
      {importing && (
        <GithubImportSheet
          client={client}
          onClose={() => setImporting(false)}
          onImported={(project) => {
            setImporting(false)
            actions.addImported(project)
          }}
        />
      )}
      {actions.question && <Confirm question={actions.question} onClose={actions.closeQuestion} />}
    </nav>
  )
}
