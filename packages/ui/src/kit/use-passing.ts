import { useCallback, useEffect, useState } from 'react'

/** A state that becomes undefined `ms` milliseconds after it was last set. */
export const useTemporary = <Value>(ms: number): [Value | undefined, (value: Value | undefined) => void] => {
  const [held, setHeld] = useState<{ value: Value }>()
  useEffect(() => {
    if (!held) return
    const timer = setTimeout(() => setHeld(undefined), ms)
    return () => clearTimeout(timer)
  }, [held, ms])
  return [held?.value, useCallback((value) => setHeld(value === undefined ? undefined : { value }), [])]
}
