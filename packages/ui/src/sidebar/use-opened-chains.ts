import { useState } from 'react'

export type OpenedChains = ReturnType<typeof useOpenedChains>

/**
 * The handoff chains that the person has opened, by the key of their newest conversation. Kept outside the rows, which
 * unmount when a project or the bar folds.
 */
export const useOpenedChains = () => {
  const [keys, setKeys] = useState<ReadonlySet<string>>(new Set())
  return {
    has: (key: string) => keys.has(key),
    toggle: (key: string) =>
      setKeys((now) => {
        const next = new Set(now)
        if (!next.delete(key)) next.add(key)
        return next
      }),
  }
}
