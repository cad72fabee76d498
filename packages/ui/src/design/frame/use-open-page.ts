import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { IsOwnStep } from './own-steps'
import { offsetsAround, offsetsInOrder, retypedOffsets, type TypedWords } from './retyped-offsets'

interface OpenPage {
  /** The version that is drawn. */
  drawn: DesignFrame | undefined
  newest: DesignFrame | undefined
  /** Set while an older version is drawn: the offsets of its elements in the newest version. */
  offsets?: ReadonlyMap<number, number>
  /** The person is dragging or typing. */
  busy: boolean
  /** The text that the person typed last. Its offset is that in the newest version. */
  words?: TypedWords
  /** The element that the person last pressed or typed in, as its offset in the HTML of the newest version. */
  typing?: number
  /**
   * The previous page, which covers this one until this one is drawn. If the person presses something in it, `goBack`
   * restores it.
   */
  before?: OpenPage
}

/** Whether the second page is another slide, which has taken the name of the first. */
export type IsOther = (from: DesignFrame, to: DesignFrame) => boolean

const isSameVersion = (a: DesignFrame | undefined, b: DesignFrame | undefined) =>
  a?.name === b?.name && a?.updatedAt === b?.updatedAt && a?.html === b?.html

/**
 * Maps element offsets in the last version to those in `to`. Null if the person cannot go on working in the last
 * version.
 */
const movedOffsets = (last: OpenPage, to: DesignFrame | undefined, isOwn?: IsOwnStep, isOther?: IsOther) => {
  const { newest: from, words, typing } = last
  if (!from || !to || isOther?.(from, to)) return null
  // With the same time and text, another name means that the slide was renamed.
  if (from.name !== to.name && (from.updatedAt !== to.updatedAt || from.html !== to.html)) return null
  // If `updatedAt` is the same, only a style or a picture beside the file has changed, so no element was removed.
  if (from.updatedAt === to.updatedAt || isOwn?.(from, to)) return offsetsInOrder(from.html, to.html)
  const retyped = words ? retypedOffsets(from.html, to.html, words) : null
  return retyped ?? offsetsAround(from.html, to.html, typing)
}

/** The state that draws a new version. Until that is done, the page `before` covers it. */
const stateForNewest = (newest: DesignFrame | undefined, before?: OpenPage): OpenPage => ({
  drawn: newest,
  newest,
  busy: false,
  before,
})

/**
 * The state in which an older version stays drawn although `newest` has arrived. `moved` maps element offsets in the
 * previous newest version to those in `newest`.
 */
const stateForOlder = (
  { drawn, offsets, typing }: OpenPage,
  newest: DesignFrame | undefined,
  moved: ReadonlyMap<number, number>,
): OpenPage => ({
  drawn,
  newest,
  busy: true,
  offsets: offsets ? new Map([...offsets].map(([at, to]) => [at, moved.get(to) ?? -1])) : moved,
  typing: typing === undefined ? undefined : moved.get(typing),
})

/** The state after a render: it draws the newest version, unless the person is working in an older one. */
const nextPage = (
  last: OpenPage,
  newest: DesignFrame | undefined,
  edits: boolean,
  isOwn?: IsOwnStep,
  isOther?: IsOther,
): OpenPage => {
  const isOlder = last.offsets !== undefined
  const isInUse = edits && last.busy
  if (isSameVersion(last.newest, newest)) {
    if (isOlder && !isInUse) return stateForNewest(newest, last) // the person has finished in the older version
    return last.newest === newest ? last : { ...last, newest, drawn: isOlder ? last.drawn : newest }
  }
  const moved = edits ? movedOffsets(last, newest, isOwn, isOther) : null
  if (!moved) return stateForNewest(newest, isOlder ? last : last.before)
  if (isInUse) return stateForOlder(last, newest, moved)
  // Until the new page is drawn, the visible one covers it. While `last` is not drawn yet, that is `last.before`, but
  // `moved` fits it only if both have the same `newest`.
  const visible = last.before && isSameVersion(last.before.newest, last.newest) ? last.before : last
  return stateForNewest(newest, stateForOlder(visible, newest, moved))
}

/** The message with the offsets of the newest version. */
const withNewOffsets = (message: DesignMessage, offsets: OpenPage['offsets']): DesignMessage => {
  if (!offsets) return message
  const moved = <Item extends { at: number }>(item: Item) => ({ ...item, at: offsets.get(item.at) ?? -1 })
  if (message.type === 'edit') return moved(message)
  if (message.type === 'typing') return { ...message, words: message.words && moved(message.words) }
  if (message.type === 'edits') return { ...message, items: message.items.map(moved) }
  if (message.type === 'selection') return { ...message, items: message.items.map(moved) }
  return message
}

/**
 * Converts a page's message to the newest version. An edit of an element that somebody else has changed keeps the
 * version on which it was made, so that the engine refuses it.
 */
const messageWithVersion = (
  { newest, offsets }: OpenPage,
  page: DesignFrame,
  message: DesignMessage,
): [DesignFrame, DesignMessage] => {
  const moved = withNewOffsets(message, offsets)
  const edits = moved.type === 'edits' ? moved.items : moved.type === 'edit' ? [moved] : []
  return newest && edits.every(({ at }) => at >= 0) ? [newest, moved] : [page, message]
}

/**
 * Decides which version of a page to draw. A press on an element can end the typing in another one and also begin a
 * drag. Drawing the version with the saved text would interrupt the drag, so the old one stays until the drag has ended.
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
    /** An older version is drawn, whose elements may have other offsets than in `newest`. */
    isOutdated: open.offsets !== undefined,
    /** Whether `goBack` can restore this page, which the newest version is replacing. */
    canGoBack: (page: DesignFrame) =>
      open.before !== undefined &&
      isSameVersion(open.before.drawn, page) &&
      isSameVersion(open.before.newest, newest),
    /**
     * Goes back to the page that is being replaced, since the person has pressed something in it. Synchronous, because
     * the page's next message says what they pressed.
     */
    goBack: () =>
      flushSync(() =>
        setOpen((last) => (last.before ? { ...last.before, newest: last.newest, busy: true } : last)),
      ),
    /** Call it when the page that was being replaced has been removed. */
    forgetReplacedPage: () => setOpen((last) => (last.before ? { ...last, before: undefined } : last)),
    /** Converts a message of the page that is being replaced to the newest version if possible. */
    handleReplacedMessage: (page: DesignFrame, message: DesignMessage): [DesignFrame, DesignMessage] =>
      open.before && isSameVersion(open.before.drawn, page)
        ? messageWithVersion(open.before, page, message)
        : [page, message],
    /**
     * Handles a message of the drawn page, which may be an older version, and converts it to the newest one if
     * possible.
     */
    handleMessage(page: DesignFrame, message: DesignMessage): [DesignFrame, DesignMessage] {
      const [version, converted] = messageWithVersion(open, page, message)
      if (converted.type === 'busy' || converted.type === 'ready') {
        const busy = converted.type === 'busy' && converted.busy
        setOpen((last) => ({ ...last, busy, typing: busy ? last.typing : undefined }))
      } else if (converted.type === 'selection' && converted.items.length === 1) {
        // The person may be about to type in the element that they have pressed.
        setOpen((last) => (last.busy ? { ...last, typing: converted.items[0]?.at } : last))
      } else if (converted.type === 'typing') setOpen((last) => ({ ...last, typing: converted.words?.at }))
      else if (converted.type === 'edit' && 'text' in converted.edit) {
        const words = { at: converted.at, text: converted.edit.text }
        // The text is also sent when the person goes to another window. They can go on typing when they return.
        setOpen((last) => ({ ...last, words, typing: converted.at }))
      } else if (converted.type === 'edit' || converted.type === 'edits')
        // A drag has ended. Draw its result at once, since the arrow keys do nothing until then.
        setOpen((last) => (last.offsets ? last : { ...last, busy: false }))
      return [version, converted]
    },
  }
}
