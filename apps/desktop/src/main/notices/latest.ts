/** Deletes the oldest entries until at most `max` are left. */
export const dropOldest = <Key>(entries: Set<Key> | Map<Key, unknown>, max: number): void => {
  for (const key of entries.keys()) {
    if (entries.size <= max) return
    entries.delete(key)
  }
}

const SEEN_MAX = 500

/** Returns a function that tells whether it gets an id for the first time. It remembers the latest 500 ids. */
export const createNewIdTest = (): ((id: string) => boolean) => {
  const seen = new Set<string>()
  return (id) => {
    if (seen.has(id)) return false
    dropOldest(seen.add(id), SEEN_MAX)
    return true
  }
}
