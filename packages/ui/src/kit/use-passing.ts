import { useCallback, useEffect, useState } from 'react'

/** A state that becomes undefined `ms` milliseconds after it was last set. */
export const useTemporary = <Value>(
  ms: number,
  initial?: Value,
): [Value | undefined, (value: Value | undefined) => void] => {
  const [held, setHeld] = useState(initial === undefined ? undefined : { value: initial })
  useEffect(() => {
    if (!held) return
    // A new value may have been set at the very moment when the time of this one ends.
    const timer = setTimeout(() => setHeld((newest) => (newest === held ? undefined : newest)), ms)
    return () => clearTimeout(timer)
  }, [held, ms])
  return [held?.value, useCallback((value) => setHeld(value === undefined ? undefined : { value }), [])]
}
