import { useEffect } from 'react'

/** The browser may refuse a wake lock; the feature then works without it. */
const ignore = () => {}

/** Keeps the screen on. The browser releases the lock whenever the page is hidden, so it is requested again. */
export const useWakeLock = (on: boolean): void =>
  useEffect(() => {
    if (!on || !navigator.wakeLock) return
    let lock: Promise<WakeLockSentinel> | undefined
    const request = () => {
      if (document.visibilityState !== 'visible') return
      lock = navigator.wakeLock.request('screen')
      lock.catch(ignore)
    }
    request()
    document.addEventListener('visibilitychange', request)
    return () => {
      document.removeEventListener('visibilitychange', request)
      lock?.then((granted) => granted.release()).catch(ignore)
    }
  }, [on])
