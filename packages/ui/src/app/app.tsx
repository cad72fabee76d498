import type { DesktopShell, EngineClient } from '@pelmoria/contract'
import { type ComponentType, Suspense, useEffect, useRef, useState } from 'react'
import { useDraftCleanup } from '../chat'
import { panelId } from '../routes/panel'
import { mainConversationId, type Route } from '../routes/route'
import type { ScreenHost, ScreenProps } from '../routes/screen'
import { AccountSummary, type ExpandRequest, Sidebar } from '../sidebar'
import { UpdateBanner } from '../updates'
import { SCREEN_CELLS } from './screen-cells'
import { ScreenGuard } from './screen-guard'
import { SCREENS } from './screens'
import { SidePanels } from './side-panels'
import { useNotices } from './use-notices'
import { useProjects } from './use-projects'
import { useSidePanels } from './use-side-panels'

type Props = { client: EngineClient; shell?: DesktopShell }

/** The main window: the sidebar and the screen of the current route. */
export const App = ({ client, shell }: Props) => {
  const [route, setRoute] = useState<Route>({ kind: 'zun' })
  const { projects, problem } = useProjects(client)
  const [expand, setExpand] = useState<ExpandRequest>()
  const mainId = mainConversationId(route)
  const sidePanels = useSidePanels(client, mainId)
  // Side panels are drawn only beside a chat. Elsewhere their conversations must raise notices.
  useNotices(shell, mainId === undefined ? [] : [mainId, ...sidePanels.panels.map(panelId)], setRoute)
  useDraftCleanup(client)
  const main = useRef<HTMLElement>(null)

  // Focus the composer after navigation.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each choice counts, also of the same conversation
  useEffect(() => main.current?.querySelector<HTMLElement>('#composer')?.focus(), [route])

  const host: ScreenHost = {
    client,
    shell,
    onRoute: setRoute,
    onExpand: (projectId) => setExpand((last) => ({ projectId, seq: (last?.seq ?? 0) + 1 })),
  }
  // Chats share one screen. Every other screen is made anew for each route.
  const screenKey = mainId === undefined ? JSON.stringify(route) : 'chat'
  const inPanel = mainId === undefined && route.kind !== 'subagent'
  // The record pairs each kind with its screen, which the compiler cannot follow through a lookup.
  const Screen = SCREENS[route.kind] as ComponentType<ScreenProps>
  return (
    <div className="flex h-dvh flex-col">
      <UpdateBanner shell={shell} />
      <div className="flex min-h-0 flex-1 gap-2 p-2">
        {/* The settings have their own column. The sidebar stays mounted, to come back as it was left. */}
        <div className={route.kind === 'settings' ? 'hidden' : 'contents'}>
          <Sidebar
            client={client}
            shell={shell}
            route={route}
            onRoute={setRoute}
            projects={projects}
            problem={problem}
            expand={expand}
            cells={SCREEN_CELLS}
            footer={
              <AccountSummary
                client={client}
                reloadKey={route.kind}
                onOpen={() => setRoute({ kind: 'settings' })}
              />
            }
          />
        </div>
        <main
          ref={main}
          data-screen-panel={inPanel ? '' : undefined}
          // Reaches into the window's margin, so that a screen may scroll up to the window's edge.
          className="-my-2 flex min-w-0 flex-1 overflow-x-auto py-2"
        >
          <ScreenGuard key={screenKey} resetKey={route}>
            <Suspense>
              <Screen
                {...host}
                route={route}
                projects={projects ?? []}
                beside={<SidePanels host={host} {...sidePanels} />}
              />
            </Suspense>
          </ScreenGuard>
        </main>
      </div>
    </div>
  )
}
