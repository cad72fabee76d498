import { useState } from 'react'
import { useTimeout } from '../../kit'

/** Pages outside the view keep running this long, in case the person returns to them. */
const REST_MS = 30_000

/** Whether an element has been unused for `REST_MS`. */
export const useRest = (used: boolean): boolean => {
  const [rests, setRests] = useState(false)
  if (used && rests) setRests(false)
  useTimeout(() => setRests(true), REST_MS, !used)
  return rests && !used
}
