import { useCallback, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'

/** A change waits no longer than this for the end of a syllable. */
const PAUSE_MS = 1000

/** Delays changes of a field's text while a syllable is being composed there, since they would break it. */
export const useComposition = () => {
  const waiting = useRef<(() => void)[]>(undefined)
  const end = useCallback(() => {
    const changes = waiting.current ?? []
    waiting.current = undefined
    for (const change of changes) change()
  }, [])
  useEffect(() => end, [end]) // A field that is removed fires no "compositionend".
  return {
    afterLetter: (change: () => void): void => {
      if (waiting.current) {
        waiting.current.push(change)
        setTimeout(end, PAUSE_MS)
      } else flushSync(change) // Render at once: a key pressed before the next render would bring the old text back.
    },
    compositionProps: {
      onCompositionStart: () => {
        waiting.current ??= []
      },
      onCompositionEnd: end,
    },
  }
}
