import { needsMe, type ProjectView, type SessionView } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import { ChatScreen } from '../chat'
import { Badge, Button, classes, EmptyState, focusField, ScrollArea, surfaceClass, useNow } from '../kit'
import type { ScreenHost, ScreenProps } from '../routes/screen'
import { UI } from '../texts'
import { BriefCard } from './brief-card'
import { lanes, recentLanes, titleOf } from './lanes'
import { ModeSwitch } from './mode-switch'
import { RadarSide } from './radar-side'
import { Legend, RadarView } from './radar-view'
import { MAP } from './texts'
import { useMapData } from './use-map-data'

/** Focuses the switch between chat and radar: the chat's own switch had the focus and is gone. */
const takeFocus = (header: HTMLElement | null) => {
  if (document.activeElement === document.body)
    header?.querySelector<HTMLElement>('[aria-pressed=true]')?.focus()
}

/** All project conversations at a glance, and the picked one beside them. */
export const MapScreen = (host: ScreenProps<'map'>) => {
  const { projects, sessions, loaded } = useMapData(host.client)
  const now = useNow()
  const [selected, setSelected] = useState<string>()
  const pick = (key: string) => setSelected(key === selected ? undefined : key)

  const all = lanes(projects, sessions, now)
  const recent = recentLanes(all, now)
  const waiting = all.flatMap(({ sessions }) => sessions).filter(needsMe).length
  // Searches all conversations: one that was handed over is no longer in the lanes, but the person may still be writing
  // in it.
  const picked = projects
    .flatMap((project) => (sessions.get(project.id) ?? []).map((session) => ({ project, session })))
    .find(({ session }) => session.key === selected)
  return (
    <div className="@container flex min-w-0 flex-1">
      {/* In a narrow window the lists go below the radar, and a picked conversation hides both. */}
      <div className="flex min-w-0 flex-1 gap-2 @max-3xl:flex-col">
        <div
          className={surfaceClass(
            classes('flex min-h-0 min-w-0 flex-1 flex-col', picked && '@max-3xl:hidden'),
          )}
        >
          <header ref={takeFocus} className="flex min-h-14 flex-wrap items-center gap-x-3 gap-y-1 px-5 py-3">
            <ModeSwitch on="radar" onChat={host.onChat} />
            <h1 className="text-lg/8 font-semibold">{MAP.title}</h1>
            <p className="flex-1 text-xs text-muted-foreground @max-xl:order-last @max-xl:basis-full">
              {MAP.counts(recent.length, recent.flatMap(({ sessions }) => sessions).length)} · {MAP.lead}
            </p>
            {waiting > 0 && <Badge tone="waiting">{`${MAP.myTurn} ${waiting}`}</Badge>}
          </header>
          <div className="flex min-h-0 flex-1 justify-center overflow-x-hidden overflow-y-auto px-4 py-2 [container-type:size]">
            {loaded && recent.length === 0 ? (
              <EmptyState>{all.length === 0 ? MAP.noProjects : MAP.noneRecent}</EmptyState>
            ) : (
              <RadarView lanes={recent} now={now} selected={picked?.session.key} onPick={pick} />
            )}
          </div>
          {loaded && recent.length > 0 && <Legend />}
        </div>
        {picked ? (
          <Picked key={selected} host={host} {...picked} now={now} onClose={() => setSelected(undefined)} />
        ) : (
          <ScrollArea label={MAP.myTurn} className={surfaceClass('@max-3xl:basis-2/5 @3xl:w-80')}>
            {loaded && <RadarSide client={host.client} lanes={all} now={now} onPick={pick} />}
          </ScrollArea>
        )}
      </div>
    </div>
  )
}

type PickedProps = {
  host: ScreenHost
  project: ProjectView
  session: SessionView
  now: number
  onClose: () => void
}

const Picked = ({
  host: { client, shell, onRoute, onSessionsShown, onExpand },
  project,
  session,
  now,
  onClose,
}: PickedProps) => {
  const column = useRef<HTMLDivElement>(null)
  useEffect(
    () => focusField(column.current?.querySelector<HTMLElement>('[data-composer] textarea') ?? null),
    [],
  )
  const { key } = session
  useEffect(() => {
    onSessionsShown([key])
    return () => onSessionsShown([])
  }, [key, onSessionsShown])
  const open = () => {
    onRoute({ kind: 'session', key, projectId: project.id })
    onExpand(project.id)
  }
  return (
    <div ref={column} className="flex min-h-0 flex-col gap-2 @max-3xl:flex-1 @3xl:w-[clamp(320px,45%,460px)]">
      <BriefCard client={client} project={project.name} session={session} now={now} onResume={open} />
      <ChatScreen
        client={client}
        target={{ kind: 'session', key }}
        projectId={project.id}
        canRun={shell !== undefined}
        pathOf={shell?.pathForFile}
        folder={project.dir}
        title={project.name}
        subtitle={titleOf(session)}
        placeholder={UI.projectPlaceholder(project.name)}
        lead={
          <Button size="sm" onClick={open}>
            {MAP.enlarge}
          </Button>
        }
        onClose={onClose}
      />
    </div>
  )
}
