/*
 * Lays out the unfolded sidebar: a header, the assistant and screen cells, the project list and a
 * footer. The project list comes from the props, while conversations are read from the shared
 * store by project id. `block` builds a project's element for both views, and `useSidebarView`
 * decides whether the blocks form a plain list or go through `PriorityList`, which adds dragging
 * between quadrants. Changes leave through `actions`, `onRoute` and the store.
 */
import type { ProjectView } from '@pelmoria/contract'
import type { MouseEvent, ReactNode } from 'react'
import { QuitButton } from '../boot/quit-button'
import { HoverPill, IconButton, Notice, PanelLeftCloseIcon, rovingList, Segments, usePageStore } from '../kit'
import { mainConversationId } from '../routes/route'
import { AddProjectMenu, NoProjects } from './add-project'
import { AssistantRow } from './assistant-row'
import type { ConversationStore } from './conversation-store'
import { PriorityList } from './priority-list'
import { ProjectBlock } from './project-block'
import { type CellsProps, ScreenCells } from './screen-cells'
import { SIDEBAR_COPY } from './texts'
import { useFoldedSubagents } from './use-folded-subagents'
import type { OpenedChains } from './use-opened-chains'
import type { DragProps } from './use-placing'
import type { SidebarActions } from './use-sidebar-actions'
import { useSidebarView, VIEWS } from './use-sidebar-view'

type Props = CellsProps & {
  /** In the order in which they are shown; undefined until the engine has answered. */
  projects?: readonly ProjectView[]
  conversations: ConversationStore
  /** The latest failure. */
  problem?: string
  actions: SidebarActions
  footer: ReactNode
  /**
   * Passed in rather than created here, so that opened chains are still open after the bar was
   * folded and unfolded.
   */
  chains: OpenedChains
  /** The projects that are hidden from teammates. Absent where none can be hidden. */
  hidden?: readonly string[]
  pcPicker?: ReactNode
  rooms?: ReactNode
  /**
   * Reached from the add menu only; the empty list's `NoProjects` offers just the folder choice.
   */
  onImport: () => void
  /** Absent where the bar cannot fold. */
  onFold?: (event: MouseEvent) => void
}

/** The unfolded sidebar: the assistant, and the projects with their conversations. */
export const WideBar = ({
  client,
  shell,
  route,
  onRoute,
  cells,
  projects,
  conversations,
  problem,
  actions,
  footer,
  chains,
  hidden,
  pcPicker,
  rooms,
  onImport,
  onFold,
}: Props) => {
  const [view, setView] = useSidebarView()
  // Called once here and shared by the blocks. `useStored` keeps separate state per call, so a
  // call in each block would hold its own copy of the set, and one block's write would overwrite
  // another's.
  const folds = useFoldedSubagents()
  // Both are looked up by project id. A project without an entry yields undefined, which is passed
  // on to its block.
  const { lists, limits } = usePageStore(conversations)
  // Routes without a `key`, such as the assistant or the settings, leave no conversation current,
  // and `PriorityList` then gets no `currentId`.
  const current = 'key' in route ? route : undefined

  // `drag` is set only by a caller that supports dragging. The plain view wraps the call in
  // `(project) => block(project)`, since passing `block` straight to `map` would hand it the index
  // as `drag`. `hidden` stays undefined where nothing can be hidden, as opposed to false for a
  // project that is visible to teammates.
  const block = (project: ProjectView, drag?: DragProps) => (
    <ProjectBlock
      key={project.id}
      project={project}
      list={lists.get(project.id)}
      limit={limits.get(project.id)}
      onLimit={(limit) => conversations.setLimit(project.id, limit)}
      current={current}
      actions={actions}
      folds={folds}
      chains={chains}
      hidden={hidden?.includes(project.id)}
      onRoute={onRoute}
      drag={drag}
    />
  )

  // The list area has three cases: undefined `projects` draws nothing yet, an empty array draws
  // `NoProjects`, and a filled one draws the chosen view. Testing the length alone would not tell
  // waiting for the engine from having no projects.
  return (
    <>
      <div className="flex min-h-13 items-center gap-1 pt-3 pr-2 pb-2 pl-5">
        <p className="text-lg font-semibold">pelmoria</p>
        <div className="flex min-w-0 flex-1">{pcPicker}</div>
        {onFold && (
          <IconButton label={SIDEBAR_COPY.foldSidebar} onClick={onFold}>
            <PanelLeftCloseIcon size={16} />
          </IconButton>
        )}
      </div>
      <div className="relative px-2">
        <HoverPill />
        <AssistantRow
          client={client}
          current={mainConversationId(route) === 'zun'}
          onOpen={() => onRoute({ kind: 'zun' })}
        />
        <ScreenCells cells={cells} client={client} shell={shell} route={route} onRoute={onRoute} />
      </div>
      {rooms}
      <div className="mt-4 flex min-h-0 flex-1 flex-col in-data-phone:mt-2 in-data-phone:flex-[1_0_auto] low:flex-[1_0_auto]">
        <div className="flex items-center justify-between px-2 pb-2">
          <Segments label={SIDEBAR_COPY.view} options={VIEWS} chosen={view} onChoose={setView} />
          <AddProjectMenu onFolder={actions.addFolder} onGithub={onImport} />
        </div>
        {problem && (
          <Notice tone="failed" className="px-5 pb-2 text-xs">
            {problem}
          </Notice>
        )}
        <div
          ref={rovingList}
          className="relative min-h-0 flex-1 [scrollbar-gutter:stable] overflow-x-hidden overflow-y-auto pb-2 pl-2"
        >
          <HoverPill />
          {projects?.length === 0 && <NoProjects onFolder={actions.addFolder} />}
          {projects &&
            projects.length > 0 &&
            (view === 'project' ? (
              projects.map((project) => block(project))
            ) : (
              <PriorityList
                projects={projects}
                currentId={current?.projectId}
                reveal={actions.revealed}
                renderProject={block}
                onPlace={actions.place}
              />
            ))}
        </div>
      </div>
      <div className="sticky bottom-0 flex items-center rounded-b-2xl border-t bg-background p-2">
        <div className="min-w-0 flex-1">{footer}</div>
        <QuitButton shell={shell} />
      </div>
    </>
  )
}
