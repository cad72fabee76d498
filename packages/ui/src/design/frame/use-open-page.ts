import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { offsetsInOrder, retypedOffsets, type TypedWords } from './retyped-offsets'

/** Longer than a busy PC takes to tell of a press. */
const PRESS_TOLD_MS = 1000

interface OpenPage {
  /** The version that is drawn. */
  drawn: DesignFrame | undefined
  newest: DesignFrame | undefined
  /** Where the drawn elements stand in the newest version, if that is another one. */
  offsets?: ReadonlyMap<number, number>
  /** The person is in the middle of a gesture or a text. */
  busy: boolean
  /** What they last typed into the newest version. */
  words?: TypedWords
}

const isSameVersion = (a: DesignFrame | undefined, b: DesignFrame | undefined) =>
  a?.name === b?.name && a?.updatedAt === b?.updatedAt && a?.html === b?.html

/** Whether the person's own change has made the second version out of the first. */
type IsOwnStep = (from: DesignFrame, to: DesignFrame) => boolean

const movedOffsets = ({ newest: from, words }: OpenPage, to: DesignFrame | undefined, isOwn?: IsOwnStep) => {
  if (!from || from.name !== to?.name) return null
  // With the same time, only a style or a picture beside the file has changed.
  if (from.updatedAt === to.updatedAt || isOwn?.(from, to)) return offsetsInOrder(from.html, to.html)
  return words ? retypedOffsets(from.html, to.html, words) : null
}

const followed = (
  last: OpenPage,
  newest: DesignFrame | undefined,
  edits: boolean,
  isOwn?: IsOwnStep,
): OpenPage => {
  const { drawn, offsets } = last
  const isOpen = edits && last.busy
  if (isSameVersion(last.newest, newest)) {
    if (offsets && !isOpen) return { drawn: newest, newest, busy: false }
    return last.newest === newest ? last : { ...last, newest, drawn: offsets ? drawn : newest }
  }
  const moved = isOpen ? movedOffsets(last, newest, isOwn) : null
  if (!moved) return { drawn: newest, newest, busy: false }
  const since = offsets && new Map([...offsets].map(([at, to]) => [at, moved.get(to) ?? -1]))
  return { drawn, newest, busy: true, offsets: since ?? moved }
}

const carried = (message: DesignMessage, offsets: OpenPage['offsets']): DesignMessage => {
  if (!offsets) return message
  const moved = <Item extends { at: number }>(item: Item) => ({ ...item, at: offsets.get(item.at) ?? -1 })
  if (message.type === 'edit') return moved(message)
  if (message.type === 'edits') return { ...message, items: message.items.map(moved) }
  if (message.type === 'selection') return { ...message, items: message.items.map(moved) }
  return message
}

/**
 * The version to draw. Pressing an element ends the typing in another one or beside the page, and begins a drag or a
 * double click. So that this is not cut off as what was typed is saved, the page stays until the person has finished.
 */
export const useOpenPage = (newest: DesignFrame | undefined, edits: boolean, isOwn?: IsOwnStep) => {
  const [stored, setOpen] = useState<OpenPage>({ drawn: newest, newest, busy: false })
  const open = followed(stored, newest, edits, isOwn)
  if (open !== stored) setOpen(open)
  const pressTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const setBusy = (busy: boolean) => {
    clearTimeout(pressTimer.current)
    setOpen((last) => ({ ...last, busy }))
  }

  return {
    drawn: open.drawn,
    /** The drawn page is not the newest version, so the host's offsets mean nothing to it. */
    kept: open.offsets !== undefined,
    /** The page has taken the focus, most likely by a press, of which it has not told yet. */
    entered() {
      setBusy(true)
      pressTimer.current = setTimeout(() => setBusy(false), PRESS_TOLD_MS)
    },
    /** Takes each message of the drawn page, and gives it as one about the newest version. */
    hear(message: DesignMessage): DesignMessage {
      const heard = carried(message, open.offsets)
      if (heard.type === 'busy' || heard.type === 'ready') setBusy(heard.type === 'busy' && heard.busy)
      else if (heard.type === 'edit' && 'text' in heard.edit) {
        const words = { at: heard.at, text: heard.edit.text }
        setOpen((last) => ({ ...last, words }))
      }
      return heard
    },
  }
}
