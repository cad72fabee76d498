import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { IsOwnStep } from './own-steps'
import { offsetsAround, offsetsInOrder, retypedOffsets, type TypedWords } from './retyped-offsets'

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
  /** Where in the newest version they are typing or pressed an element, or typed before the gesture that goes on. */
  typing?: number
  /** With the page that covers this one until it is drawn. The person may press that and go on in it. */
  before?: OpenPage
}

/** Whether the second page is no version of the first, but has taken its name. */
export type IsOther = (from: DesignFrame, to: DesignFrame) => boolean

const isSameVersion = (a: DesignFrame | undefined, b: DesignFrame | undefined) =>
  a?.name === b?.name && a?.updatedAt === b?.updatedAt && a?.html === b?.html

const movedOffsets = (last: OpenPage, to: DesignFrame | undefined, isOwn?: IsOwnStep, isOther?: IsOther) => {
  const { newest: from, words, typing } = last
  if (!from || !to || isOther?.(from, to)) return null
  // A slide that somebody has renamed is still the same, time and all.
  if (from.name !== to.name && (from.updatedAt !== to.updatedAt || from.html !== to.html)) return null
  // With the same time, only a style or a picture beside the file has changed.
  if (from.updatedAt === to.updatedAt || isOwn?.(from, to)) return offsetsInOrder(from.html, to.html)
  const retyped = words ? retypedOffsets(from.html, to.html, words) : null
  return retyped ?? (typing === undefined ? null : offsetsAround(from.html, to.html, typing))
}

const nextPage = (
  last: OpenPage,
  newest: DesignFrame | undefined,
  edits: boolean,
  isOwn?: IsOwnStep,
  isOther?: IsOther,
): OpenPage => {
  const { drawn, offsets } = last
  const isOpen = edits && last.busy
  if (isSameVersion(last.newest, newest)) {
    if (offsets && !isOpen) return { drawn: newest, newest, busy: false, before: last }
    return last.newest === newest ? last : { ...last, newest, drawn: offsets ? drawn : newest }
  }
  const moved = edits ? movedOffsets(last, newest, isOwn, isOther) : null
  if (!moved) return { drawn: newest, newest, busy: false, before: offsets ? last : last.before }
  const withOffsets = (page: OpenPage): OpenPage => {
    const since = page.offsets && new Map([...page.offsets].map(([at, to]) => [at, moved.get(to) ?? -1]))
    const typing = page.typing === undefined ? undefined : moved.get(page.typing)
    return { drawn: page.drawn, newest, busy: true, offsets: since ?? moved, typing }
  }
  if (isOpen) return withOffsets(last)
  const covering = last.before && isSameVersion(last.before.newest, last.newest) ? last.before : last
  return { drawn: newest, newest, busy: false, before: withOffsets(covering) }
}

const carried = (message: DesignMessage, offsets: OpenPage['offsets']): DesignMessage => {
  if (!offsets) return message
  const moved = <Item extends { at: number }>(item: Item) => ({ ...item, at: offsets.get(item.at) ?? -1 })
  if (message.type === 'edit') return moved(message)
  if (message.type === 'typing') return { ...message, words: message.words && moved(message.words) }
  if (message.type === 'edits') return { ...message, items: message.items.map(moved) }
  if (message.type === 'selection') return { ...message, items: message.items.map(moved) }
  return message
}

/**
 * A message of a drawn page, with the version that it is about. One whose element somebody else has changed stays with
 * the drawn version, so that the engine refuses the edit.
 */
const messageWithVersion = (
  { newest, offsets }: OpenPage,
  page: DesignFrame,
  message: DesignMessage,
): [DesignFrame, DesignMessage] => {
  const heard = carried(message, offsets)
  return newest && !(heard.type === 'edit' && heard.at < 0) ? [newest, heard] : [page, message]
}

/**
 * The version to draw. Pressing an element ends the typing in another one or beside the page, and begins a drag or a
 * double click. So that this is not cut off as what was typed is saved, the page stays until the person has finished.
 */
export const useOpenPage = (
  newest: DesignFrame | undefined,
  edits: boolean,
  isOwn?: IsOwnStep,
  isOther?: IsOther,
) => {
  const [stored, setOpen] = useState<OpenPage>({ drawn: newest, newest, busy: false })
  const open = nextPage(stored, newest, edits, isOwn, isOther)
  if (open !== stored) setOpen(open)

  return {
    drawn: open.drawn,
    /** The drawn page is not the newest version, so the host's offsets mean nothing to it. */
    kept: open.offsets !== undefined,
    /** Whether `goBack` can draw this page again, which another one is just replacing. */
    canGoBack: (page: DesignFrame) =>
      open.before !== undefined &&
      isSameVersion(open.before.drawn, page) &&
      isSameVersion(open.before.newest, newest),
    /**
     * Draws the page that is being replaced again, since the person has pressed it. Synchronous, because the page's
     * next message says what they pressed.
     */
    goBack: () =>
      flushSync(() =>
        setOpen((last) => (last.before ? { ...last.before, newest: last.newest, busy: true } : last)),
      ),
    /** A message of the page that is being replaced, with the version that it is about. */
    handleLastMessage: (page: DesignFrame, message: DesignMessage): [DesignFrame, DesignMessage] =>
      open.before && isSameVersion(open.before.drawn, page)
        ? messageWithVersion(open.before, page, message)
        : [page, message],
    /** Handles a message of the drawn page. Returns it with the version that it is about: mostly the newest. */
    handleMessage(page: DesignFrame, message: DesignMessage): [DesignFrame, DesignMessage] {
      const [version, heard] = messageWithVersion(open, page, message)
      if (heard.type === 'busy' || heard.type === 'ready') {
        const busy = heard.type === 'busy' && heard.busy
        setOpen((last) => ({ ...last, busy, typing: busy ? last.typing : undefined }))
      } else if (heard.type === 'selection' && heard.items.length === 1) {
        // Pressed, and perhaps about to be typed in.
        setOpen((last) => (last.busy ? { ...last, typing: heard.items[0]?.at } : last))
      } else if (heard.type === 'deck')
        setOpen((last) => (last.before ? { ...last, before: undefined } : last))
      else if (heard.type === 'typing') setOpen((last) => ({ ...last, typing: heard.words?.at }))
      else if (heard.type === 'edit' && 'text' in heard.edit) {
        const words = { at: heard.at, text: heard.edit.text }
        // Not over yet, if the person has only gone to another window.
        setOpen((last) => ({ ...last, words, typing: heard.at }))
      } else if (heard.type === 'edit' || heard.type === 'edits')
        // A drag has ended, which no second click follows. The arrow keys wait for its result.
        setOpen((last) => (last.offsets ? last : { ...last, busy: false }))
      return [version, heard]
    },
  }
}
