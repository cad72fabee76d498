import { useSyncExternalStore } from 'react'

/** Below this width the wide bar leaves a chat too little room. */
const NARROW = '(width < 768px)'

const subscribe = (changed: () => void) => {
  const query = matchMedia(NARROW)
  query.addEventListener('change', changed)
  return () => query.removeEventListener('change', changed)
}

export const useNarrow = () => useSyncExternalStore(subscribe, () => matchMedia(NARROW).matches)
