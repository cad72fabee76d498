import { useEffect, useState } from 'react'

/** Pages out of sight keep running this long, for a person who pans back and forth. */
const REST_MS = 30_000

/** Whether something has been unused for long. */
export const useRest = (used: boolean): boolean => {
  const [rests, setRests] = useState(false)
  if (used && rests) setRests(false)
  useEffect(() => {
    if (used) return
    const timer = setTimeout(() => setRests(true), REST_MS)
    return () => clearTimeout(timer)
  }, [used])
  return rests && !used
}
