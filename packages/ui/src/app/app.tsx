import type { DesktopShell, EngineClient } from '@pelmoria/contract'
import { type ComponentType, Suspense, useEffect, useRef, useState } from 'react'
import { useDraftCleanup } from '../chat'
import type { Route } from '../routes/route'
import type { ScreenProps } from '../routes/screen'
import { AccountSummary, Sidebar } from '../sidebar'
import { ScreenGuard } from './screen-guard'
import { SCREENS } from './screens'
import { useNotices } from './use-notices'
import { useProjects } from './use-projects'

type Props = { client: EngineClient; shell?: DesktopShell }

/** The main window: the sidebar and the screen of the current route. */
export const App = ({ client, shell }: Props) => {
  const [route, setRoute] = useState<Route>({ kind: 'zun' })
  const { projects, problem } = useProjects(client)
  useNotices(shell, route, setRoute)
  useDraftCleanup(client)
  const main = useRef<HTMLElement>(null)

  // Focus the composer after navigation.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each choice counts, also of the same conversation
  useEffect(() => main.current?.querySelector<HTMLElement>('#composer')?.focus(), [route])

  // The record pairs each kind with its screen, which the compiler cannot follow through a lookup.
  const Screen = SCREENS[route.kind] as ComponentType<ScreenProps>
  return (
    <div className="flex h-dvh gap-2 p-2">
      {/* The settings have their own column. The sidebar stays mounted, to come back as it was left. */}
      <div className={route.kind === 'settings' ? 'hidden' : 'contents'}>
        <Sidebar
          client={client}
          shell={shell}
          route={route}
          onRoute={setRoute}
          projects={projects}
          problem={problem}
          footer={
            <AccountSummary
              client={client}
              reloadKey={route.kind}
              onOpen={() => setRoute({ kind: 'settings' })}
            />
          }
        />
      </div>
      <main ref={main} className="flex min-w-0 flex-1 overflow-x-auto">
        <ScreenGuard key={JSON.stringify(route)}>
          <Suspense>
            <Screen
              client={client}
              shell={shell}
              route={route}
              onRoute={setRoute}
              projects={projects ?? []}
            />
          </Suspense>
        </ScreenGuard>
      </main>
    </div>
  )
}
