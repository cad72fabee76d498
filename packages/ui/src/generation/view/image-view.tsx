import type { EngineClient } from '@pelmoria/contract'
import { type ReactNode, useEffect, useState } from 'react'
import { draftKeyOf } from '../../chat/composer/draft-key'
import { fieldClass, usePageStore } from '../../kit'
import type { ImageWork } from '../list/use-image'
import { IMG, VID } from '../texts'
import { GraphDesk } from './graph-desk'
import { MakeView, type Mode } from './make-view'
import { type App, titleOf } from './shown-work'

interface Props {
  client: EngineClient
  sessionKey: string
  work: ImageWork
  mode: Mode
  app: App
  /** The host's controls, at the end of the header. */
  actions?: ReactNode
}

/** The generation graphs of one conversation; the video app shows those that make videos. */
export const ImageView = ({ client, sessionKey, work, mode, app, actions }: Props) => {
  const [desk] = useState(() => new GraphDesk(client, sessionKey, work.list, app))
  usePageStore(desk)
  const place = `${draftKeyOf(client, sessionKey)}:${app}`
  useEffect(() => desk.open(place), [desk, place])
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <header className="flex min-h-14 shrink-0 items-center gap-1 pr-3 pl-4">
        <div className="flex min-w-0 flex-1 pr-1">
          <GraphPicker desk={desk} />
        </div>
        {actions}
      </header>
      <MakeView client={client} sessionKey={sessionKey} work={work} desk={desk} mode={mode} />
    </div>
  )
}

/** The graph's title. With others to choose from, and nothing unsaved, it is a choice. */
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
