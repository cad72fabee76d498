import type { DesignFrame, SlideAction } from '@pelmoria/contract'
import { useState } from 'react'
import { useTemporary } from '../../kit'
import type { SlideResult } from '../writes'
import { moveItem } from './measures'

const UNDO_DELETE_MS = 8000

interface Options {
  slides: readonly DesignFrame[]
  busy: boolean
  /** Saves unsaved changes first, since the action may rename slides. */
  saveUnsaved(): Promise<void>
  onSlide(action: SlideAction): Promise<SlideResult | null>
  onReorder(names: string[]): Promise<unknown>
}

/** Slide actions and reorders, one at a time, and the offer to bring a deleted slide back. */
export const useSlideActions = ({ slides, busy, saveUnsaved, onSlide, onReorder }: Options) => {
  const [pendingOrder, setPendingOrder] = useState<readonly DesignFrame[]>()
  const [actionCount, setActionCount] = useState(0)
  const [undoOffer, setUndoOffer] = useTemporary<{ n: number; trashed: string }>(UNDO_DELETE_MS)
  const isBusy = busy || pendingOrder !== undefined

  const run = async (change: () => Promise<unknown>) => {
    try {
      await saveUnsaved()
      await change()
    } finally {
      setPendingOrder(undefined)
      setActionCount((count) => count + 1)
    }
  }

  return {
    /** The slides as the strip shows them: a new order at once, while it is being saved. */
    order: pendingOrder ?? slides,
    /**
     * Counts the finished actions and reorders. After each, the focus is restored and the notes field is mounted anew.
     */
    actionCount,
    undoOffer,

    act(action: SlideAction) {
      if (isBusy) return
      run(async () => {
        const done = await onSlide(action)
        const trashed = done?.trashed
        // After a failed restore, the person is offered it again.
        if (action.kind === 'restore') setUndoOffer(done ? undefined : undoOffer)
        else if (action.kind === 'delete' && trashed)
          setUndoOffer({ n: slides.findIndex(({ name }) => name === action.name) + 1, trashed })
      })
    },

    move(from: number, to: number) {
      const order = moveItem(slides, from, to)
      if (isBusy || order === slides) return
      setPendingOrder(order)
      run(() => onReorder(order.map(({ name }) => name)))
    },
  }
}
