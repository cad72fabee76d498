import { type DragEvent, useState } from 'react'
import type { Panel } from '../routes/panel'
import { PANEL_DRAG_TYPE, readPanelDrop } from '../sidebar'
import { UI } from '../texts'

/**
 * Conversations from the sidebar can be dropped here. It sticks to the window's edge, since its row may be scrolled.
 */
export const DropZone = ({ onDrop }: { onDrop: (panel?: Panel) => void }) => {
  const [over, setOver] = useState(false)
  const accept = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes(PANEL_DRAG_TYPE)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setOver(true)
  }
  return (
    <p
      data-drop={over || undefined}
      onDragEnter={accept}
      onDragOver={accept}
      onDragLeave={() => setOver(false)}
      onDrop={(event) => {
        event.preventDefault()
        onDrop(readPanelDrop(event.dataTransfer))
      }}
      className="sticky right-0 z-30 grid w-56 shrink-0 place-items-center rounded-2xl border border-dashed border-muted-foreground bg-background p-4 text-center text-sm text-muted-foreground transition-colors data-drop:border-accent-text data-drop:text-accent-text"
    >
      {UI.dropToSplit}
    </p>
  )
}
