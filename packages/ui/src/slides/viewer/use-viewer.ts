import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { useState } from 'react'
import type { Say } from '../../unsaved'
import { useComments } from '../comments'
import { useMouseEdit, useMouseWide } from '../device/use-mouse-edit'
import { useTouchEdit } from '../device/use-touch-edit'
import { useSlideActions } from '../editor'
import { useNotesSaves } from '../notes'
import { type RemoteDeck, useHold } from '../store'
import { type SlideWrites, useCurrentSlide } from '../writes'

/** Slides on each side of the current one that are read ahead. */
const NEAR_WINDOW = 2
/** Commented slides that stay loaded while the list of comments is open. */
const COMMENT_HOLDS = 16

type ViewerMode = 'view' | 'pick' | 'touch'

export interface ViewerOptions {
  store: RemoteDeck
  /** The store's frames; never empty. */
  slides: readonly DesignFrame[]
  current: string | undefined
  /**
   * What the PC lets a device edit. `canEdit`: texts, comments and slide actions. `canProps`: properties and pictures.
   */
  canEdit: boolean
  canProps: boolean
  /** Whether the viewer is in `SlidesSheet`, which has no room for the properties panel. */
  inSheet: boolean
  /** Another change of the deck is running. */
  busy: boolean
  writes: SlideWrites
  onPick: (name: string) => void
  /** The deck's only slide was removed. `trashed` is the name by which it can be brought back. */
  onLastRemoved: (trashed: string | undefined) => void
  onSay: Say
  onAsk?: (text: string) => void
}

export type Viewer = ReturnType<typeof useViewer>

/** The state of the slide viewer, and its ways to change the deck. */
export const useViewer = (options: ViewerOptions) => {
  const { store, slides, current, canEdit, canProps, inSheet, busy, writes, onPick, onSay } = options
  const [chosenMode, setMode] = useState<ViewerMode>('view')
  const mode = canEdit ? chosenMode : 'view'
  /** Why there is no properties panel. "older": the PC's application is too old for it. */
  const noPanel = !useMouseWide() || inSheet ? ('screen' as const) : canProps ? undefined : ('older' as const)

  const { index, name, page, slide, visit } = useCurrentSlide({
    store,
    slides,
    current,
    busy,
    onRenamed: onPick,
  })
  const near = slides.slice(Math.max(0, index - NEAR_WINDOW), index + NEAR_WINDOW + 1)
  const nearNames = near.map((slide) => slide.name)
  useHold(store.hold, nearNames)

  const withMouse = mode === 'touch' && !noPanel
  const mouse = useMouseEdit({ active: withMouse, name, page, writes })
  const { editing } = mouse
  const touch = useTouchEdit({
    on: mode === 'touch' && !withMouse,
    name,
    page,
    say: onSay,
    onText(frame, at, text) {
      const written = writes.edit(frame, at, { text })
      editing.reloadIfFailed(written)
      return written
    },
  })

  const comments = useComments({
    ...options,
    name,
    page,
    slide,
    busy,
    on: mode === 'pick',
    listHolds: COMMENT_HOLDS,
    onEnterMode: () => setMode('pick'),
    onComment(frame, at, comment) {
      editing.flush() // A pending move is written first, and the comment after it.
      return writes.saveComment(frame, at, comment)
    },
  })

  const notes = useNotesSaves()
  const actions = useSlideActions({
    slides,
    busy,
    saveUnsaved: () => editing.flush().then(notes.saveUnsaved),
    async onSlide(action) {
      const done = await writes.changeSlides(action)
      if (action.kind === 'delete' && slides.length === 1) options.onLastRemoved(done?.trashed)
      return done
    },
    onReorder: writes.saveOrder,
  })

  return {
    ...{
      mode,
      setMode,
      busy,
      writes,
      noPanel,
      index,
      name,
      page,
      slide,
      visit,
      withMouse,
      mouse,
      touch,
      comments,
      notes,
      actions,
    },
    /** Props for the frame on the stage. */
    frame: withMouse
      ? { ...editing.frame, mode: 'edit' as const }
      : { ...editing.frame, ...(mode === 'touch' ? touch.frame : { mode, pins: comments.pins }) },
    onMessage(from: DesignFrame, message: DesignMessage) {
      if (!mouse.onMessage(from, message) && !comments.onMessage(message)) touch.onMessage(from, message)
    },
  }
}
