import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { Button, ImageIcon, lazyComponent, PlayIcon } from '../../kit'
import { GRAPH_COUNT } from './texts'
import type { ChatGraphs } from './use-chat-graphs'

const ImageSheet = lazyComponent(async () => (await import('../view/image-sheet')).ImageSheet)

interface Props {
  client: EngineClient
  sessionKey: string
  graphs: ChatGraphs
}

const APPS = [
  ['image', ImageIcon],
  ['video', PlayIcon],
] as const

/** Open a conversation's pictures and videos from the header of a chat that has no room for a rail. */
export const GraphButtons = ({ client, sessionKey, graphs: { shown, count } }: Props) => {
  const [open, setOpen] = useState<'image' | 'video'>()
  return (
    <>
      {APPS.map(
        ([app, Icon]) =>
          shown[app] &&
          count[app] > 0 && (
            <Button key={app} variant="ghost" size="sm" onClick={() => setOpen(app)}>
              <Icon size={14} />
              {GRAPH_COUNT[app](count[app])}
            </Button>
          ),
      )}
      {open && (
        <ImageSheet
          key={sessionKey}
          client={client}
          sessionKey={sessionKey}
          app={open}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  )
}
