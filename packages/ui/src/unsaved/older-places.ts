const KEPT = 'pelmoria.kept.'

const plainText = (text: string): unknown => text

/** Where earlier versions stored unsent texts, the place of each in `keptWork`, and how its text is read. */
const OLDER: [RegExp, place: string, read: (text: string) => unknown][] = [
  [/^pelmoria\.draft\.(.+)$/, '$1:text', plainText],
  [/^pelmoria\.rooms\.draft\.(.+)$/, '0:room $1:text', JSON.parse],
  [/^pelmoria\.rooms\.unsent\.(.+)$/, '0:room $1:unsent', JSON.parse],
  [/^pelmoria\.kept\.(.+:(?:image|video))-copy$/, '$1', JSON.parse], // an unsaved graph
]

/** Both texts or lists, the older one first. Of anything else, the newer one. */
const join = (older: unknown, newer: unknown): unknown => {
  if (typeof older === 'string' && typeof newer === 'string') return `${older}\n\n${newer}`
  return Array.isArray(older) && Array.isArray(newer) ? [...older, ...newer] : newer
}

/** Moves what an earlier version has left in the pages' storage to where `keptWork` reads it. */
export const moveOlderPlaces = (storage: Storage): void => {
  for (const key of Object.keys(storage)) {
    for (const [pattern, replacement, read] of OLDER) {
      if (!pattern.test(key)) continue
      const place = KEPT + key.replace(pattern, replacement)
      try {
        const older = read(storage.getItem(key) ?? '')
        const newer = storage.getItem(place)
        storage.setItem(place, JSON.stringify(newer === null ? older : join(older, JSON.parse(newer))))
        storage.removeItem(key)
      } catch {
        // Unreadable, or the storage is full: it stays where it is, for the next start.
      }
    }
  }
}
