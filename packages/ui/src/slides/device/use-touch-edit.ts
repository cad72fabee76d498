import type { DesignFrame, DesignMessage, SelectionItem } from '@pelmoria/contract'
import { useState } from 'react'
import { mapSelection } from '../source'
import { TOUCH_COPY } from './texts'

type PickedElement = { html: string; at: number; tag: string; text: boolean }

interface Options {
  on: boolean
  name: string
  page: DesignFrame | undefined
  /** Returns whether the words were written. */
  onText(frame: DesignFrame, at: number, text: string): Promise<boolean>
  say(text: string): void
}

const pickedElement = (html: string, { at, tag, text }: SelectionItem): PickedElement => ({
  html,
  at,
  tag,
  text,
})

/** Picking one element with a finger, and changing its words in place. */
export const useTouchEdit = ({ on, name, page, onText, say }: Options) => {
  const [picked, setPicked] = useState<PickedElement>()
  /** Set while the element's text is being edited. */
  const [editText, setEditText] = useState<{ at: number }>()

  const [shown, setShown] = useState({ name, on })
  if (shown.name !== name || shown.on !== on) {
    setShown({ name, on })
    setPicked(undefined)
    setEditText(undefined)
  } else if (page && picked && picked.html !== page.html) {
    const [at] = mapSelection(picked.html, page.html, [picked.at])
    setPicked(at === undefined ? undefined : { ...picked, html: page.html, at })
    setEditText(undefined)
  }

  /** `from` is the version whose frame sent the message. */
  const onMessage = async (from: DesignFrame, message: DesignMessage) => {
    if (message.type === 'edit' && 'text' in message.edit) {
      // Save even when edit mode is already off: the press that turned it off also ended the typing.
      setEditText(undefined)
      if (await onText(from, message.at, message.edit.text)) say(TOUCH_COPY.saved)
    } else if (on && message.type === 'selection') {
      const [item] = message.items
      // The frame reports an empty selection when text editing starts.
      if (!item && editText) return
      setPicked(item && pickedElement(from.html, item))
      setEditText(undefined)
    } else if (on && message.type === 'typing' && !message.words) {
      setPicked(undefined) // the frame has cleared its selection too
      setEditText(undefined)
    } else if (on && message.type === 'edit-miss') {
      setEditText(undefined)
      say(TOUCH_COPY.notText)
    }
  }

  return {
    frame: { mode: 'touch' as const, select: picked ? [picked.at] : [], editText },
    onMessage,
    band: {
      picked,
      typing: editText !== undefined,
      onEditText: () => picked?.text && setEditText({ at: picked.at }),
    },
  }
}
