import { useCallback, useState } from 'react'
import { useTimeout } from './use-timer'

/** A state that becomes undefined `ms` milliseconds after it was last set. */
export const useTemporary = <Value>(
  ms: number,
  initial?: Value,
): [Value | undefined, (value: Value | undefined) => void] => {
  const [held, setHeld] = useState(initial === undefined ? undefined : { value: initial })
  useTimeout((ended) => setHeld((newest) => (newest === ended ? undefined : newest)), ms, held)
  return [held?.value, useCallback((value) => setHeld(value === undefined ? undefined : { value }), [])]
}
