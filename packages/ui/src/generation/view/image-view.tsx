import { type ComponentType, type ReactNode, useEffect, useRef, useState } from 'react'
import { fieldClass, Segments, usePageStore } from '../../kit'
import { TL } from '../../timeline/texts'
import { draftKeyOf } from '../../unsaved'
import { useWork } from '../../work-files/use-work'
import { IMG, VID } from '../texts'
import { EditView } from './edit-view'
import { GraphDesk } from './graph-desk'
import { MakeView, type ViewId, type ViewProps } from './make-view'
import { ResultDialogs } from './results'
import { type App, titleOf } from './shown-work'
import { useChosenView } from './use-chosen-view'

interface WorkView {
  id: ViewId
  label: string
  apps: readonly App[]
  Body: ComponentType<ViewProps>
}

/** The views of a conversation's work. If an app has several, a switch chooses between them. */
const VIEWS: readonly WorkView[] = [
  { id: 'make', label: IMG.make, apps: ['image', 'video'], Body: MakeView },
  { id: 'edit', label: TL.edit, apps: ['video'], Body: EditView },
]

interface Props extends Omit<ViewProps, 'desk' | 'timelines' | 'onView'> {
  app: App
  /** The host's buttons, at the end of the header. */
  actions?: ReactNode
}

/**
 * A conversation's generation graphs. In the video app: only those for videos, sounds or a story, and the timeline
 * editor.
 */
export const ImageView = ({ app, actions, ...host }: Props) => {
  const { client, sessionKey, work } = host
  const editable = host.mode === 'full'
  const views = VIEWS.filter(({ apps }) => apps.includes(app))
  const screen = useRef<HTMLDivElement>(null)
  const [chosen, choose] = useChosenView(client, sessionKey, editable, screen)
  const timelines = useWork(client, app === 'video' ? sessionKey : null, 'timeline')
  const first = timelines.files.length > 0 ? 'edit' : 'make'
  const view = views.find(({ id }) => id === (chosen ?? first)) ?? views[0]
  const [desk] = useState(() => new GraphDesk(client, sessionKey, work.list, app))
  usePageStore(desk)
  const place = `${draftKeyOf(client, sessionKey)}:${app}`
  // On a screen that cannot edit, the unsaved copy is not loaded, since the person could not discard it.
  useEffect(() => (editable ? desk.open(place) : undefined), [desk, place, editable])
  useEffect(() => client.onEvent(desk.handleEvent), [client, desk])
  return (
    <div ref={screen} className="flex min-h-0 flex-1 flex-col">
      <header className="flex min-h-14 shrink-0 items-center gap-1 pr-3 pl-4">
        <div className="flex min-w-0 flex-1 pr-1">
          <GraphPicker desk={desk} />
        </div>
        {actions}
      </header>
      {views.length > 1 && (
        <div className="flex px-4 pb-3">
          <Segments
            label={IMG.views}
            options={views.map(({ id, label }) => [id, label] as const)}
            chosen={view?.id}
            onChoose={choose}
          />
        </div>
      )}
      {view && <view.Body {...host} desk={desk} timelines={timelines} onView={choose} />}
      <ResultDialogs
        client={client}
        sessionKey={sessionKey}
        desk={desk}
        canShare={editable && host.shell !== undefined}
      />
    </div>
  )
}

/** The graph's title. It becomes a menu if there are other graphs and nothing is unsaved. */
const GraphPicker = ({ desk }: { desk: GraphDesk }) => {
  const { app, shown } = desk
  if (desk.state.draft || shown.graphs.length < 2)
    return (
      <h2 className="truncate text-sm font-semibold">
        {titleOf(shown, app === 'video' ? VID.tab : IMG.tab)}
      </h2>
    )
  return (
    <select
      aria-label={IMG.pick}
      value={shown.name}
      onChange={({ target }) => desk.pick(target.value)}
      className={fieldClass('w-full max-w-80 min-w-0 truncate font-semibold')}
    >
      {shown.graphs.map(({ name, graph }) => (
        <option key={name} value={name}>
          {graph?.title ? `${graph.title} (${name})` : name}
        </option>
      ))}
    </select>
  )
}
