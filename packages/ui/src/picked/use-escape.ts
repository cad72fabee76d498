import { useEffect, useEffectEvent } from 'react'

/** Ends a pick mode with Escape, before the message box handles the key, which would stop the AI's turn. */
export const useEscape = (on: boolean, end: () => void) => {
  const pressed = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    end()
  })
  useEffect(() => {
    if (!on) return
    addEventListener('keydown', pressed, true)
    return () => removeEventListener('keydown', pressed, true)
  }, [on])
}
