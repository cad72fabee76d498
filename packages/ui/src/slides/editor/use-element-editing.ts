import type { DesignEdit, DesignFrame, DesignMessage, FrameKey, SelectionItem } from '@pelmoria/contract'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { mapSelection } from '../source'
import { NudgeWriter } from './nudge-writer'

const ARROWS: Partial<Record<FrameKey, [dx: number, dy: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}
const SHIFT_STEP = 10

interface Selection {
  name: string | undefined
  /** The version that `ats` belong to. */
  html: string | undefined
  ats: readonly number[]
  /** The elements as the frame last measured them, and the version that it measured. */
  items: readonly SelectionItem[]
  measuredOn?: string
}

const nothingOn = (page: DesignFrame | undefined): Selection => ({
  name: page?.name,
  html: page?.html,
  ats: [],
  items: [],
})

/** The selection on this page, which may be a new version of the one that it was made on. */
const selectionOn = (selection: Selection, page: DesignFrame | undefined, on: boolean): Selection => {
  const { name, html, ats, items } = selection
  if (name !== page?.name || (!on && items.length > 0)) return nothingOn(page)
  if (!page || html === undefined || html === page.html) return selection
  const mapped = mapSelection(html, page.html, ats)
  return mapped.length > 0 ? { ...selection, html: page.html, ats: mapped } : nothingOn(page)
}

interface Options {
  page: DesignFrame | undefined
  /** Edit mode is on. */
  on: boolean
  /** Returns whether the edits were written. */
  onEdits(frame: DesignFrame, edits: DesignEdit[]): Promise<boolean>
}

/**
 * The selected elements of the current slide, with functions that change them. A new version of the slide keeps the
 * selection.
 */
export const useElementEditing = ({ page, on, onEdits }: Options) => {
  const [stored, setSelection] = useState(() => nothingOn(page))
  const selection = selectionOn(stored, page, on)
  if (selection !== stored) setSelection(selection)
  const { ats, items } = selection
  const fresh = selection.measuredOn === page?.html

  const [nudge, setNudge] = useState({ seq: 0, dx: 0, dy: 0 })
  const [reload, setReload] = useState(0)
  /** Reloads the frame after a failed write, since it still shows the edit. */
  const redrawUnless = async (written: Promise<boolean> | undefined) => {
    if ((await written) === false) setReload((count) => count + 1)
  }

  const latest = useRef({ page, onEdits })
  useLayoutEffect(() => {
    latest.current = { page, onEdits }
  })
  const [writer] = useState(
    () => new NudgeWriter((frame, edits) => redrawUnless(latest.current.onEdits(frame, edits))),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: a move is written when its slide or its mode is left
  useEffect(() => () => void writer.flush(), [writer, page?.name, on])

  /** Returns whether the edits were accepted. Edits made on a version that is no longer shown are dropped. */
  const write = (edits: DesignEdit[]): boolean => {
    const now = latest.current.page
    const isShown = page && now?.name === page.name && now.updatedAt === page.updatedAt
    return isShown === true && writer.write(page, edits)
  }

  return {
    ats,
    items,
    /** The items were measured on the version that is shown. */
    fresh,
    /** For the frame. */
    frame: on ? { select: ats, nudge, reload } : { reload },
    write,
    /** Puts an uploaded picture into the selected element, also when the person has gone on to another slide meanwhile. */
    async setPicture(src: string) {
      const [at] = ats
      await writer.flush()
      if (page && at !== undefined) writer.write(page, [{ at, edit: { src } }])
    },
    flush: writer.flush,
    redrawUnless,
    clear: () => setSelection(nothingOn(page)),

    /** Returns whether the key is an arrow that belongs to the selection. */
    onArrow(key: FrameKey, shift: boolean): boolean {
      const direction = ARROWS[key]
      if (!direction || !page || items.length === 0) return false
      if (writer.writing || !(writer.nudging || fresh)) return true
      const step = shift ? SHIFT_STEP : 1
      const [dx, dy] = [direction[0] * step, direction[1] * step]
      writer.nudge(page, items, dx, dy)
      setNudge(({ seq }) => ({ seq: seq + 1, dx, dy }))
      return true
    },

    /**
     * Handles a message of the frame that shows the version `from`; returns whether it did. A single edit is accepted
     * only when it can be written together with a pending move of the same version.
     */
    onMessage(from: DesignFrame, message: DesignMessage): boolean {
      if (message.type === 'selection') {
        const reported = message.items
        setSelection({
          ...nothingOn(page),
          ats: reported.map(({ at }) => at),
          items: reported,
          measuredOn: page?.html,
        })
      } else if (message.type === 'edits') {
        if (on) write(message.items)
      } else if (message.type === 'edit' && writer.nudging && from === page)
        write([{ at: message.at, edit: message.edit }])
      else return false
      return true
    },
  }
}
