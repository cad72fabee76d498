import { useEffect, useEffectEvent } from 'react'
import { FrameIcon, lazyComponent, StickyNoteIcon } from '../kit'
import type { OpenTab, RailProps, RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import { focusOf } from './canvas-focus'

/** Away from the PC the tab shows the whiteboards alone. */
const WHITEBOARD_LOOK = { label: RAIL_LABEL.whiteboard, icon: StickyNoteIcon }

/** Opens the canvas when its content changes, unless the person has just closed it or it is in its own window. */
const useCanvasOpening = ({ client, shell, chat }: RailProps, open: OpenTab) => {
  const sessionKey = chat.state.key
  const designs = shell !== undefined
  const openUnless = useEffectEvent(open)
  useEffect(() => {
    if (sessionKey === null) return
    // The engine watches a folder only after a list call. An older PC rejects the call.
    client.call('work.list', { sessionKey, kind: 'board' }).catch(() => {})
    if (designs) client.call('designSystem.list', { sessionKey }).catch(() => {})
    return client.onEvent((event) => {
      const focus = focusOf(event, sessionKey, designs)
      if (focus) openUnless('own-save', focus)
    })
  }, [client, sessionKey, designs])
}

export const canvasTab: RailTab = {
  id: 'canvas',
  label: RAIL_LABEL.canvas,
  icon: FrameIcon,
  layout: 'wide',
  useStatus(rail, open) {
    useCanvasOpening(rail, open)
    return { offered: rail.chat.state.key !== null, ...(!rail.shell && WHITEBOARD_LOOK) }
  },
  body: lazyComponent(async () => (await import('./canvas-bodies')).CanvasBody),
  outBody: lazyComponent(async () => (await import('./canvas-bodies')).WhiteboardBody),
  panel: lazyComponent(async () => (await import('./canvas-bodies')).CanvasPanel),
}
