import type { DesignFrame, DesignMessage, FrameKey } from '@pelmoria/contract'
import { useState } from 'react'
import { useMediaQuery } from '../../kit/use-media-query'
import { useElementEditing } from '../editor'
import type { SlideWrites } from '../writes'

const MOUSE_QUERY = '(pointer: fine) and (min-width: 1024px)'

export const useMouseWide = (): boolean => useMediaQuery(MOUSE_QUERY)

interface Options {
  active: boolean
  name: string
  page: DesignFrame | undefined
  writes: SlideWrites
}

/** Selecting, dragging and nudging on a device with a mouse, as in the editor of the PC. */
export const useMouseEdit = ({ active, name, page, writes }: Options) => {
  const editing = useElementEditing({
    page,
    on: active,
    onEdits: writes.editMany,
  })
  const [panelOpen, setPanelOpen] = useState(true)
  const togglePanel = () => setPanelOpen(!panelOpen)

  /** Returns whether the key was handled. */
  const onKey = (key: FrameKey, shift: boolean): boolean => {
    if (!active || key === 'comment' || (key === 'escape' && editing.ats.length === 0)) return false
    if (key === 'undo' || key === 'redo') editing.flush().then(() => writes[key](name))
    else if (key === 'panel') togglePanel()
    else if (key === 'escape') editing.clear()
    else return editing.onArrow(key, shift)
    return true
  }

  /** Returns whether the message was handled. `from` is the version whose frame sent it. */
  const onMessage = (from: DesignFrame, message: DesignMessage): boolean => {
    if (!active) return false
    if (message.type === 'key') onKey(message.key, message.shift)
    else if (message.type !== 'edit' || !('text' in message.edit)) return editing.onMessage(from, message)
    else {
      // A batch from a device cannot contain text edits, so write the pending move first and the text after it.
      editing.flush()
      editing.reloadIfFailed(writes.edit(from, message.at, message.edit))
    }
    return true
  }

  return { editing, panelOpen, togglePanel, onKey, onMessage }
}
