const slideFileName = (number: number, highest: number): string =>
  `${String(number).padStart(Math.max(2, String(highest).length), '0')}.html`

/** The names of a deck with this many slides: "01.html" and so on, with three digits from 100 slides. */
export const deckNames = (count: number): string[] =>
  Array.from({ length: count }, (_, index) => slideFileName(index + 1, count))

/** A free name that sorts after all numbered ones. */
export const newSlideName = (current: readonly string[]): string => {
  const numbers = current.map((name) => Number(/^(\d{1,15})\.html?$/i.exec(name)?.[1] ?? 0))
  const next = Math.max(current.length, ...numbers) + 1
  return slideFileName(next, next)
}

/**
 * Converts any text to a name for a deck's folder. An accent becomes "-", so "élan" gives "e-lan". Without any Latin
 * letters or digits the result is "deck".
 */
export const deckSlug = (text: string): string =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, 40)
    .replace(/-$/, '') || 'deck'
