import { useRef, useState } from 'react'

/**
 * Changes settings that are stored elsewhere. A change shows immediately, until the reload after it has finished. From
 * then on the stored values show, so a change that failed never looks saved.
 */
export const useSetting = <Stored extends object>(
  stored: Stored | undefined,
  reload: () => Promise<unknown>,
) => {
  const [wished, setWished] = useState<Partial<Stored>>()
  const [failed, setFailed] = useState(false)
  const running = useRef(0)

  const change = async (wish: Partial<Stored>, store: () => Promise<unknown>) => {
    running.current++
    setWished((earlier) => ({ ...earlier, ...wish }))
    setFailed(false)
    await store().catch(() => setFailed(true))
    await reload()
    if (--running.current === 0) setWished(undefined)
  }
  return { shown: stored && { ...stored, ...wished }, failed, change }
}
