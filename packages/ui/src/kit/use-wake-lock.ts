import { useEffect } from 'react'

/** Whatever needs it goes on where the browser refuses a wake lock. */
const ignore = () => {}

/** Keeps the screen lit. The browser drops the lock whenever the page is hidden. */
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
