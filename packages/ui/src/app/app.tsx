import './remote-frame.css'
import type { DesktopShell, EngineClient, Room } from '@pelmoria/contract'
import { type ComponentType, type ReactNode, Suspense, useEffect, useRef, useState } from 'react'
import { useChatsInSight, useDraftCleanup } from '../chat'
import { type OpenDecisions, useOpenDecisions } from '../decisions/use-open-decisions'
import { setGuideApp } from '../guide/guide-log'
import { focusField, lazyComponent, useNarrower } from '../kit'
import { MeetingBars } from '../meetings/entry'
import { PairingConsent } from '../pairing/pairing-consent'
import { type RoomsApi, useMe } from '../rooms'
import { FloatingChat, RoomList } from '../rooms/entry'
import { panelId } from '../routes/panel'
import type { Remote } from '../routes/remote'
import { mainConversationId, type Route } from '../routes/route'
import type { ScreenHost, ScreenProps } from '../routes/screen'
import { preloadSettings } from '../settings/entry'
import { AccountSummary, type ExpandRequest, Sidebar } from '../sidebar'
import { UI } from '../texts'
import { UnsavedBars } from '../unsaved'
import { UpdateBanner } from '../updates'
import { PhoneTabs } from './phone-tabs'
import { SCREEN_CELLS } from './screen-cells'
import { ScreenGuard } from './screen-guard'
import { SCREENS } from './screens'
import { SheetBackdrop } from './sheet-backdrop'
import { SidePanels } from './side-panels'
import { TopBar } from './top-bar'
import { useLastChat } from './use-last-chat'
import { useNavigation } from './use-navigation'
import { useNotices } from './use-notices'
import { useProjects } from './use-projects'
import { useSidePanels } from './use-side-panels'

// Can load late, since each step of the tour waits until its target is on screen.
const GuideTour = lazyComponent(async () => (await import('../guide/tour/guide-tour')).GuideTour)

type Props = {
  client: EngineClient
  shell?: DesktopShell
  remote?: Remote
  /** Always those of this PC, even on the screen of another one. */
  rooms?: RoomsApi
  /** For this PC's own screen. Another PC's screen has its picker in `remote`. */
  pcPicker?: ReactNode
  /** For a window that can show several PCs. `on` means that another one is shown; `onFront` shows this one. */
  away?: { on: boolean; onFront: () => void }
  openDecisions?: OpenDecisions
}

/** Below `PHONE` a remote screen has the phone layout, below `WIDE` the narrow one. */
const PHONE = 768
const WIDE = 1024

const ASSISTANT: Route = { kind: 'zun' }

const useLayout = (remote: boolean): ScreenHost['layout'] => {
  const phone = useNarrower(PHONE)
  const narrow = useNarrower(WIDE)
  if (!remote || !narrow) return 'wide'
  return phone ? 'phone' : 'narrow'
}

/** A new key remounts the screen. All chats share one key, and so do all meetings. */
const screenKey = (route: Route): string => {
  if (mainConversationId(route) !== undefined) return 'chat'
  if (route.kind === 'room') return route.room.id // its other fields change with each message
  return route.kind === 'meeting' ? route.kind : JSON.stringify(route)
}

/** An engine without a cloud answers `signedIn: false`. Any other failure is thrown. */
const signIn = async (client: EngineClient) => {
  const { signedIn } = await client.call('auth.signIn', {})
  if (!signedIn) throw new Error(UI.noCloud)
}

/** The main window: the sidebar and the screen of the current route. */
export const App = ({ client, shell, remote, rooms, pcPicker, away, openDecisions }: Props) => {
  const layout = useLayout(remote !== undefined)
  const phone = layout === 'phone'
  const { route: chosen, setRoute, sheet, setSheet, toList } = useNavigation(remote?.nav)
  const route = chosen.kind === 'home' && !phone ? ASSISTANT : chosen
  const home = route.kind === 'home'
  const tabbed = home || (phone && route.kind === 'zun')
  const { projects, problem } = useProjects(client)
  const [expand, setExpand] = useState<ExpandRequest>()
  const mainId = mainConversationId(route)
  const sidePanels = useSidePanels(client, mainId)
  const [shownByScreen, setShownByScreen] = useState<string[]>([])
  // Side panels are drawn only beside a chat. Elsewhere their conversations must raise notices.
  const drawnConversations =
    mainId === undefined ? shownByScreen : [mainId, ...sidePanels.panels.map(panelId)]
  const sessions = useChatsInSight(client, drawnConversations)
  const [roomsInView, setRoomsInView] = useState<string[]>([])
  const [roomCovered, setRoomCovered] = useState(false)
  const onScreen = away?.on ? { rooms: [], sessions: [] } : { rooms: roomsInView, sessions }
  useNotices(shell, rooms, onScreen, (opened) => {
    away?.onFront()
    setRoute(opened)
  })
  useDraftCleanup(client, drawnConversations)
  const me = useMe(rooms, client)
  const roomProps = {
    current: route.kind === 'room' ? route.room.id : null,
    onSignIn: remote ? null : () => signIn(client),
  }
  const openRoom = (room: Room) => setRoute({ kind: 'room', room })
  const project = route.kind === 'session' ? projects?.find(({ id }) => id === route.projectId) : undefined
  useOpenDecisions(client, openDecisions, () => setRoute({ kind: 'decisions' }))
  const lastChat = useLastChat(client, route)
  const main = useRef<HTMLElement>(null)

  // Focus the composer after navigation.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each choice counts, also of the same conversation
  useEffect(() => {
    focusField(main.current?.querySelector<HTMLElement>('#composer'))
  }, [route, away?.on])

  const guideApp = remote ? 'web' : 'desktop'
  setGuideApp(guideApp)

  const host: ScreenHost = {
    client,
    shell,
    remote,
    rooms,
    me,
    layout,
    onRoute: setRoute,
    onLeave: phone ? toList : () => setRoute({ kind: 'zun' }),
    onChat: () => setRoute(lastChat()),
    onSessionsShown: setShownByScreen,
    onRoomCovered: setRoomCovered,
    onExpand: (projectId) => setExpand((last) => ({ projectId, seq: (last?.seq ?? 0) + 1 })),
  }
  const inPanel = mainId === undefined && route.kind !== 'subagent'
  // Each route kind has a screen for its own props, which TypeScript cannot follow through a lookup.
  const Screen = SCREENS[route.kind] as ComponentType<ScreenProps>
  return (
    <div
      data-remote={remote && ''}
      data-nav={sheet ? 'open' : 'closed'}
      data-phone={phone ? (home ? 'home' : 'screen') : undefined}
      data-phone-tab={tabbed ? '' : undefined}
      className="flex h-dvh flex-col"
    >
      {remote && !(phone && mainId !== undefined) && (
        <TopBar
          onBack={phone && !home ? toList : undefined}
          sheet={phone || route.kind === 'settings' ? undefined : { open: sheet, set: setSheet }}
        >
          {remote.statusLine}
        </TopBar>
      )}
      <UpdateBanner shell={shell} />
      <UnsavedBars />
      <MeetingBars client={client} shell={shell} onRoute={setRoute} />
      <div data-frame-body className="flex min-h-0 flex-1 gap-2 p-2">
        {/* The settings have their own column. The sidebar stays mounted, to come back as it was left. */}
        <div className={route.kind === 'settings' || (phone && !home) ? 'hidden' : 'contents'}>
          <Sidebar
            client={client}
            shell={shell}
            route={route}
            onRoute={setRoute}
            projects={projects}
            problem={problem}
            expand={expand}
            cells={SCREEN_CELLS}
            collapsible={layout === 'wide'}
            pcPicker={remote ? remote.pcPicker : pcPicker}
            rooms={phone && rooms && <RoomList {...roomProps} rooms={rooms} me={me} onOpen={openRoom} />}
            footer={
              <AccountSummary
                client={client}
                reloadKey={route.kind}
                onOpen={() => setRoute({ kind: 'settings' })}
                onPointerEnter={remote ? undefined : preloadSettings}
              />
            }
          />
        </div>
        <main
          hidden={home}
          inert={sheet && layout === 'narrow'}
          ref={main}
          data-screen-panel={inPanel ? '' : undefined}
          // Extends into the window's margin, so that a screen can scroll up to the window's edge.
          className="-my-2 flex min-w-0 flex-1 overflow-x-auto py-2"
        >
          <ScreenGuard key={screenKey(route)} resetKey={route}>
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
      {tabbed && (
        <PhoneTabs
          client={client}
          on={home ? 'list' : 'zun'}
          onZun={() => setRoute({ kind: 'zun' })}
          onList={() => home || toList()}
        />
      )}
      {rooms && !phone && me !== undefined && (
        <FloatingChat
          {...roomProps}
          current={roomCovered ? null : roomProps.current}
          rooms={rooms}
          me={me}
          engine={client}
          shell={shell}
          project={route.kind === 'session' ? route.projectId : null}
          repo={project?.github?.repo ?? null}
          onOpenFull={openRoom}
          onLooking={setRoomsInView}
        />
      )}
      {remote && sheet && <SheetBackdrop onClose={() => setSheet(false)} />}
      {!remote && <PairingConsent client={client} />}
      <GuideTour app={guideApp} />
    </div>
  )
}
