import { useCallback, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'

/** Whoever has put nothing to a letter for so long is reading. */
const PAUSE_MS = 1000

/** Holds changes of a field's text back while a letter is being put together there, which they would tear apart. */
export const useComposition = () => {
  const waiting = useRef<(() => void)[]>(undefined)
  const end = useCallback(() => {
    const changes = waiting.current ?? []
    waiting.current = undefined
    for (const change of changes) change()
  }, [])
  useEffect(() => end, [end]) // A field that goes does not tell of the end.
  return {
    afterLetter: (change: () => void): void => {
      if (waiting.current) {
        waiting.current.push(change)
        setTimeout(end, PAUSE_MS)
      } else flushSync(change) // A key that came before the field is drawn again would bring its old text back.
    },
    compositionProps: {
      onCompositionStart: () => {
        waiting.current ??= []
      },
      onCompositionEnd: end,
    },
  }
}
