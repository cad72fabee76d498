import { useState } from 'react'
import { Button, ImageIcon, lazyComponent, PlayIcon } from '../../kit'
import type { ToolButtonProps } from '../../rail'
import { GRAPH_COUNT } from './texts'

const ImageSheet = lazyComponent(async () => (await import('../view/image-sheet')).ImageSheet)

const ICONS = { image: ImageIcon, video: PlayIcon }

/** Opens a conversation's pictures or videos over the chat. Hidden while there are none. */
const graphButton =
  (app: 'image' | 'video') =>
  ({ client, chat: { state, graphs } }: ToolButtonProps) => {
    const [open, setOpen] = useState(false)
    const count = graphs.count[app]
    const Icon = ICONS[app]
    return (
      <>
        {graphs.shown[app] && count > 0 && (
          <Button variant="ghost" size="sm" onClick={() => setOpen(true)}>
            <Icon size={14} />
            {GRAPH_COUNT[app](count)}
          </Button>
        )}
        {open && state.key !== null && (
          <ImageSheet
            key={state.key}
            client={client}
            sessionKey={state.key}
            app={app}
            onClose={() => setOpen(false)}
          />
        )}
      </>
    )
  }

export const ImageButton = graphButton('image')
export const VideoButton = graphButton('video')
