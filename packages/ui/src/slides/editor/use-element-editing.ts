import type { DesignEdit, DesignFrame, DesignMessage, FrameKey, SelectionItem } from '@pelmoria/contract'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ARROWS } from '../../kit/arrows'
import type { SelectionChange } from '../props'
import { mapSelection } from '../source'
import { NudgeWriter } from './nudge-writer'
import { SelectionChanges } from './selection-changes'

const SHIFT_STEP = 10

interface Selection {
  name: string | undefined
  /** The version of the page in which `ats` are the positions of the selected elements' start tags. */
  html: string | undefined
  ats: readonly number[]
  /** The selected elements as the frame last measured them, and the version that it measured. */
  items: readonly SelectionItem[]
  measuredOn?: string
  /** Absent until the frame has measured the elements. */
  changes?: SelectionChanges
}

const emptySelection = (page: DesignFrame | undefined): Selection => ({
  name: page?.name,
  html: page?.html,
  ats: [],
  items: [],
})

/** The selection on this page. If the page has changed since, the same elements are found in the new version. */
const selectionOn = (selection: Selection, page: DesignFrame | undefined, isEditing: boolean): Selection => {
  const { name, html, ats, items } = selection
  if (name !== page?.name || (!isEditing && items.length > 0)) return emptySelection(page)
  if (!page || html === undefined || html === page.html) return selection
  const mapped = mapSelection(html, page.html, ats)
  return mapped.length > 0 ? { ...selection, html: page.html, ats: mapped } : emptySelection(page)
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
  const [stored, setSelection] = useState(() => emptySelection(page))
  const selection = selectionOn(stored, page, on)
  if (selection !== stored) setSelection(selection)
  const { ats, items, changes } = selection
  const isMeasured = selection.measuredOn === page?.html

  const [nudge, setNudge] = useState({ seq: 0, dx: 0, dy: 0 })
  const [reload, setReload] = useState(0)
  /** Reloads the frame after a failed write, since it still shows the edit. */
  const reloadIfFailed = async (written: Promise<boolean> | undefined) => {
    if ((await written) === false) setReload((count) => count + 1)
  }

  /** The number of running writes. */
  const [writes, setWrites] = useState(0)
  const ready = isMeasured && writes === 0
  const latest = useRef({ changes, ready, onEdits })
  useLayoutEffect(() => {
    latest.current = { changes, ready, onEdits }
  })
  const [writer] = useState(
    () =>
      new NudgeWriter(async (frame, edits) => {
        latest.current.changes?.applyMoves(frame, edits)
        setWrites((count) => count + 1)
        await reloadIfFailed(latest.current.onEdits(frame, edits)).finally(() =>
          setWrites((count) => count - 1),
        )
      }),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: a move is written when its slide or its mode is left
  useEffect(() => () => void writer.flush(), [writer, page?.name, on])
  useEffect(() => () => changes?.end(), [changes])
  useEffect(() => {
    if (ready) changes?.writeNext()
  }, [changes, ready])

  /** Writes all pending changes, and resolves when they are saved. */
  const flush = () => {
    changes?.writeAll()
    return writer.flush()
  }

  return {
    ats,
    /** Props of the slide's frame. */
    frame: on ? { select: ats, nudge, reload } : { reload },
    /** Props of the properties panel. */
    panel: {
      items,
      selectionId: changes?.id,
      busy: !ready,
      onChange(change: SelectionChange) {
        changes?.add(change)
        if (latest.current.ready && !writer.isWriting) changes?.writeNext()
      },
    },
    flush,
    reloadIfFailed,
    clear: () => setSelection(emptySelection(page)),

    /** Returns whether the key is an arrow that belongs to the selection. */
    onArrow(key: FrameKey, shift: boolean): boolean {
      const direction = ARROWS.get(key)
      if (!direction || !page || items.length === 0) return false
      // Until the elements are measured again, the key does nothing, but it still counts as handled.
      if (writer.isWriting || !(writer.hasPendingMove || isMeasured)) return true
      const step = shift ? SHIFT_STEP : 1
      const [dx, dy] = [direction[0] * step, direction[1] * step]
      writer.nudge(page, items, dx, dy)
      changes?.nudge(dx, dy)
      setNudge(({ seq }) => ({ seq: seq + 1, dx, dy }))
      return true
    },

    /**
     * Handles a message of the frame that shows the version `from`; returns whether it did. Typed text is accepted only
     * when it can be written together with a pending move of the same version.
     */
    onMessage(from: DesignFrame, message: DesignMessage): boolean {
      if (message.type === 'selection') {
        const reported = message.items
        const offsets = reported.map(({ at }) => at)
        const isSame = changes !== undefined && offsets.join() === ats.join()
        if (isSame) changes.setMeasured(from, reported)
        setSelection({
          ...emptySelection(from),
          ats: offsets,
          items: reported,
          measuredOn: from.html,
          changes: isSame ? changes : new SelectionChanges(from, reported, writer.write),
        })
        // Write a waiting change of the panel before the panel renders again. Otherwise it would show the old value.
        if (isSame && !writer.isWriting) changes.writeNext()
      } else if (message.type === 'edits') {
        if (on) writer.write(from, message.items)
      } else if (
        message.type === 'edit' &&
        (!('text' in message.edit) || (writer.hasPendingMove && from === page))
      )
        writer.write(from, [{ at: message.at, edit: message.edit }])
      else return false
      return true
    },
  }
}
