// The canvas as the rail and a panel window show it.
import type { PanelBodyProps, TabBodyProps } from '../rail'
import type { CanvasFocus } from './canvas-focus'
import { CanvasTab } from './canvas-tab'
import type { CanvasProps } from './use-canvas'

const RailCanvas = ({ client, chat, focus, board }: TabBodyProps & Pick<CanvasProps, 'board'>) =>
  chat.state.key !== null && (
    <CanvasTab
      client={client}
      sessionKey={chat.state.key}
      board={board}
      notes
      focus={focus as CanvasFocus | undefined}
      onAsk={chat.followUp}
      onOpenDoc={chat.docs.requestDoc}
      onSlides={chat.slides.openSlides}
    />
  )

/** Away from the PC, where `shell` is missing, the tab shows only the whiteboards. */
export const CanvasBody = (props: TabBodyProps) => (
  <RailCanvas {...props} board={props.shell ? 'design' : 'whiteboard'} />
)

export const WhiteboardBody = (props: TabBodyProps) => <RailCanvas {...props} board="whiteboard" />

export const CanvasPanel = ({ client, sessionKey }: PanelBodyProps) => (
  <CanvasTab client={client} sessionKey={sessionKey} />
)
