import { useState } from 'react'
import { useTimeout } from './use-timer'

/**
 * A click within this time after a control has appeared was meant for what was there before, such as an impatient second
 * one on the card before it.
 */
const APPEARED_MS = 800

/** True for a moment after the component has appeared. Until then its buttons should ignore the pointer. */
export const useJustAppeared = (): boolean => {
  const [justAppeared, setJustAppeared] = useState(true)
  useTimeout(() => setJustAppeared(false), APPEARED_MS)
  return justAppeared
}
