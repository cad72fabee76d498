import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { useState } from 'react'
import { retypedOffsets, type TypedWords } from './retyped-offsets'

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

const followed = (last: OpenPage, newest: DesignFrame | undefined, edits: boolean): OpenPage => {
  const { drawn, offsets, words } = last
  const isOpen = edits && last.busy
  if (isSameVersion(last.newest, newest)) {
    if (offsets && !isOpen) return { drawn: newest, newest, busy: false }
    return last.newest === newest ? last : { ...last, newest, drawn: offsets ? drawn : newest }
  }
  const moved =
    isOpen && words && last.newest && newest?.name === last.newest.name
      ? retypedOffsets(last.newest.html, newest.html, words)
      : null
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
 * The version to draw. Pressing another element ends the typing in one, and begins a drag or a double click. So that
 * this is not cut off as the words are saved, the page that already shows them stays until the person has finished.
 */
export const useOpenPage = (newest: DesignFrame | undefined, edits: boolean) => {
  const [stored, setOpen] = useState<OpenPage>({ drawn: newest, newest, busy: false })
  const open = followed(stored, newest, edits)
  if (open !== stored) setOpen(open)

  return {
    drawn: open.drawn,
    /** The drawn page is not the newest version, so the host's offsets mean nothing to it. */
    kept: open.offsets !== undefined,
    /** Takes each message of the drawn page, and gives it as one about the newest version. */
    hear(message: DesignMessage): DesignMessage {
      const heard = carried(message, open.offsets)
      if (heard.type === 'busy' || heard.type === 'ready')
        setOpen((last) => ({ ...last, busy: heard.type === 'busy' && heard.busy }))
      else if (heard.type === 'edit' && 'text' in heard.edit) {
        const words = { at: heard.at, text: heard.edit.text }
        setOpen((last) => ({ ...last, words }))
      }
      return heard
    },
  }
}
