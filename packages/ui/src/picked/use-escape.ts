import { useWindowEvent } from '../kit'

/** Ends a pick mode with Escape, before the message box handles the key, which would stop the AI's turn. */
export const useEscape = (on: boolean, end: () => void): void =>
  useWindowEvent(
    'keydown',
    (event) => {
      if (!on || event.key !== 'Escape') return
      event.stopPropagation()
      end()
    },
    true,
  )
