import { useState } from 'react'

/**
 * Runs one change at a time and reports its failure to `onProblem`. While busy, mark a button with `aria-disabled`:
 * with `disabled` it would lose the keyboard's focus.
 */
export const useChange = (
  onProblem: (text: string | null) => void,
  why: (error: Error) => string = ({ message }) => message,
) => {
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
