import { type CompositionEvent, type InputEvent, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { isTouch } from './focus-field'

/** On a phone a change waits no longer than this: a word is composed there until the next one begins. */
const PAUSE_MS = 1000

/** If the browser inserts a composed syllable after "compositionend", it does so within this time. */
const INSERT_MS = 50

const delayedChanges = () => {
  let waiting: (() => void)[] = []
  let composing = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const applyAll = () => {
    const changes = waiting
    waiting = []
    for (const change of changes) change()
  }
  const endComposition = () => {
    clearTimeout(timer)
    composing = false
    if (waiting.length > 0) flushSync(applyAll)
  }

  return {
    applyAll,
    afterComposition(change: () => void): void {
      if (composing) {
        waiting.push(change)
        if (isTouch()) setTimeout(applyAll, PAUSE_MS)
      } else flushSync(change) // Render at once: a key pressed before the next render would bring the old text back.
    },
    compositionProps: {
      onCompositionStart() {
        clearTimeout(timer)
        composing = true
      },
      // On Linux the browser removes the syllable before this event, and inserts it as ordinary text after it.
      onCompositionEnd({ data }: CompositionEvent) {
        if (data) endComposition()
        else timer = setTimeout(endComposition, INSERT_MS)
      },
      onInput({ nativeEvent }: InputEvent) {
        if (composing && nativeEvent.inputType === 'insertText') queueMicrotask(endComposition) // after "onChange"
      },
    },
  }
}

/**
 * Delays changes of a field's text while a syllable is being composed there. The input method would not notice the
 * change, and insert the syllable a second time.
 */
export const useComposition = () => {
  const [{ applyAll, ...props }] = useState(delayedChanges)
  useEffect(() => applyAll, [applyAll]) // A field that is removed fires no "compositionend".
  return props
}
