import { useSyncExternalStore } from 'react'
import { CHAT_COPY } from '../chat'
import { Listeners, tooltip } from '../kit'
import { type Panel, readPanel } from '../routes/panel'
import { UI } from '../texts'

export const PANEL_DRAG_TYPE = 'application/x-pelmoria-session'

let dragging = false
let startTimer: ReturnType<typeof setTimeout> | undefined
const listeners = new Listeners()

const setDragging = (on: boolean) => {
  clearTimeout(startTimer)
  dragging = on
  listeners.notify()
}

/** Whether a conversation is being dragged anywhere on the page. */
export const useDragging = () => ({
  on: useSyncExternalStore(listeners.subscribe, () => dragging),
  set: setDragging,
})

const startPanelDrag = ({ dataTransfer }: { dataTransfer: DataTransfer | null }, panel: Panel) => {
  if (!dataTransfer) return
  dataTransfer.setData(PANEL_DRAG_TYPE, JSON.stringify(panel))
  dataTransfer.setData('text/plain', panel.kind === 'zun' ? CHAT_COPY.assistant : panel.title)
  dataTransfer.effectAllowed = 'copy'
  // The browser cancels a drag if the page changes during "dragstart".
  startTimer = setTimeout(() => {
    setDragging(true)
    // A row that is removed while it is dragged gets no "dragend". A drag suppresses pointer events, so the next one
    // means that the drag is over.
    addEventListener('pointermove', () => setDragging(false), { once: true })
  })
}

export const readPanelDrop = (dataTransfer: Pick<DataTransfer, 'getData'>): Panel | undefined => {
  try {
    return readPanel(JSON.parse(dataTransfer.getData(PANEL_DRAG_TYPE)))
  } catch {
    return undefined // some other drag
  }
}

/** Makes a row draggable into a side panel. */
export const panelDragProps = (panel: Panel) => ({
  ...tooltip(UI.dragToSplit, 'right'),
  draggable: true,
  onDragStart: (event: { dataTransfer: DataTransfer | null }) => startPanelDrag(event, panel),
  onDragEnd: () => setDragging(false),
})
