import { useState } from 'react'

const useKeySet = () => {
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

export type OpenedRows = ReturnType<typeof useOpenedRows>

/** What the person has opened by hand. It outlives the rows, which unmount when a project or the bar folds. */
export const useOpenedRows = () => ({
  /** The projects that show all their conversations, by id. */
  wholeLists: useKeySet(),
  /** Handoff chains, by the key of their head. */
  chains: useKeySet(),
})
