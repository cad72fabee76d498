const KEPT = 'pelmoria.kept.'

const plainText = (text: string): unknown => text

/**
 * Where earlier versions stored unsent texts, and a window of another kind its unsaved work; the place of each in
 * `keptWork`, and how its text is read.
 */
const OLDER: [RegExp, place: string, read: (text: string) => unknown][] = [
  [/^pelmoria\.draft\.(.+)$/, '$1:text', plainText],
  [/^pelmoria\.rooms\.draft\.(.+)$/, '0:room $1:text', JSON.parse],
  [/^pelmoria\.rooms\.unsent\.(.+)$/, '0:room $1:unsent', JSON.parse],
  [/^pelmoria\.kept\.(.+:(?:image|video))-copy$/, '$1', JSON.parse], // an unsaved graph
  [/^pelmoria\.kept\.(.+)-older$/, '$1', JSON.parse], // put there by the desktop's `page-storage.ts`
]

/**
 * Both texts or lists. The newer text stays at the beginning, where `drafts.removeArrived` looks for it. Undefined for
 * anything else.
 */
const join = (newer: unknown, older: unknown): unknown => {
  if (typeof newer === 'string' && typeof older === 'string') {
    if (older.startsWith(newer)) return older
    return newer.startsWith(older) ? newer : `${newer}\n\n${older}`
  }
  return Array.isArray(newer) && Array.isArray(older) ? [...newer, ...older] : undefined
}

/** Moves what an earlier version or another kind of window has left in the pages' storage to where `keptWork` reads it. */
export const moveOlderPlaces = (storage: Storage): void => {
  for (const key of Object.keys(storage)) {
    for (const [pattern, replacement, read] of OLDER) {
      if (!pattern.test(key)) continue
      const place = KEPT + key.replace(pattern, replacement)
      try {
        const older = read(storage.getItem(key) ?? '')
        const newer = storage.getItem(place)
        const work = newer === null ? older : join(JSON.parse(newer), older)
        if (work === undefined) continue // A place holds one graph. The older one waits until the newer one is saved.
        storage.setItem(place, JSON.stringify(work))
        storage.removeItem(key)
      } catch {
        // Unreadable, or the storage is full: it stays where it is, for the next start.
      }
    }
  }
}
