import { useState } from 'react'

/**
 * Makes one change at a time and tells the one that failed. While busy, a button is only marked as disabled: a really
 * disabled one would lose the keyboard's focus.
 */
export const useChange = (onProblem: (text: string | null) => void, why: (error: unknown) => string) => {
  const [busy, setBusy] = useState(false)
  const change = async (call: () => Promise<unknown>) => {
    if (busy) return
    setBusy(true)
    onProblem(null)
    await call().catch((error) => onProblem(why(error)))
    setBusy(false)
  }
  return { busy, change }
}
