import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import { type Dispatch, lazy, type SetStateAction, Suspense, useState } from 'react'
import type { Route } from '../app/route'
import { HoverPill } from '../kit'
import { UI } from '../texts'
import { AddProjectMenu, NoProjects } from './add-project'
import { AssistantRow } from './assistant-row'
import { Confirm } from './confirm'
import { PriorityList } from './priority-list'
import { ProjectBlock } from './project-block'
import { projectOrder } from './project-order'
import { useConversations } from './use-conversations'
import type { DragProps } from './use-placing'
import { useSidebarActions } from './use-sidebar-actions'
import { useSidebarView } from './use-sidebar-view'
import { ViewSwitch } from './view-switch'

const GithubImportSheet = lazy(() =>
  import('../github/github-import-sheet').then((sheet) => ({ default: sheet.GithubImportSheet })),
)

type Props = {
  client: EngineClient
  shell?: DesktopShell
  route: Route
  onRoute: Dispatch<SetStateAction<Route>>
  /** Undefined until the engine has answered. */
  projects?: readonly ProjectView[]
  /** Why the projects could not be read. */
  problem?: string
}

/** The way to every conversation: the assistant and the projects. */
export const Sidebar = ({ client, shell, route, onRoute, projects, problem }: Props) => {
  const { conversations, load } = useConversations(client)
  const actions = useSidebarActions({ client, shell, onRoute, loadSessions: load })
  const [view, setView] = useSidebarView()
  const [importing, setImporting] = useState(false)
  const current = 'key' in route ? route : undefined
  const ordered = projectOrder(projects ?? [], conversations)
  const trouble = actions.problem ?? problem

  const block = (project: ProjectView, drag?: DragProps) => (
    <ProjectBlock
      key={project.id}
      project={project}
      sessions={conversations.get(project.id)}
      currentKey={current?.key}
      actions={actions}
      onRoute={onRoute}
      drag={drag}
    />
  )

  return (
    <nav
      aria-label={UI.conversations}
      className="flex w-66 shrink-0 flex-col rounded-2xl border border-border bg-background max-md:w-56"
    >
      <p className="px-5 pt-4 pb-3 text-lg font-semibold">pelmoria</p>
      <div className="relative px-2">
        <HoverPill />
        <AssistantRow
          client={client}
          current={route.kind === 'zun'}
          onOpen={() => onRoute({ kind: 'zun' })}
        />
      </div>
      <div className="mt-4 flex min-h-0 flex-1 flex-col">
        <div className="flex items-center justify-between px-2 pb-2">
          <ViewSwitch view={view} onChoose={setView} />
          <AddProjectMenu onFolder={actions.addFolder} onGithub={() => setImporting(true)} />
        </div>
        {trouble && (
          <p role="alert" className="px-5 pb-2 text-xs text-danger">
            {trouble}
          </p>
        )}
        <div className="relative min-h-0 flex-1 overflow-y-auto px-2 pb-2">
          <HoverPill />
          {projects?.length === 0 && <NoProjects onFolder={actions.addFolder} />}
          {ordered.length > 0 &&
            (view === 'project' ? (
              ordered.map((project) => block(project))
            ) : (
              <PriorityList
                projects={ordered}
                currentId={current?.projectId}
                reveal={actions.added}
                renderProject={block}
                onPlace={actions.place}
              />
            ))}
        </div>
      </div>
      {importing && (
        <Suspense>
          <GithubImportSheet
            client={client}
            onClose={() => setImporting(false)}
            onImported={(project) => {
              setImporting(false)
              actions.addImported(project)
            }}
          />
        </Suspense>
      )}
      {actions.question && <Confirm question={actions.question} onClose={actions.settle} />}
    </nav>
  )
}
