import { lcs } from '@pelmoria/contract'

type Texts = [before: string, edited: string, after: string]

const BLOCKS = /(?<=\n\n)/
const LINES = /(?<=\n)/
/** A speaker's name stands between asterisks, right before what was said. */
const WORDS = /(?<=\s)|(?<=\*\*)|(?=\*\*)/

/** Brings what has changed from `before` to `after` into the person's edit of `before`. Where both changed the same words, the person's stay. */
export const keepEdits = (...[before, edited, after]: Texts): string => {
  const merged = merge([before, edited.replaceAll('\r\n', '\n'), after], BLOCKS)
  return edited.includes('\r\n') ? merged.replaceAll('\n', '\r\n') : merged
}

const merge = (texts: Texts, unit: RegExp): string => {
  const [old, mine, next] = split(texts, unit)
  const [inMine, inNext] = [new Map(lcs(old, mine)), new Map(lcs(old, next))]
  let merged = ''
  let from = [0, 0, 0]
  for (let at = 0; at <= old.length; at++) {
    const to = at < old.length ? [at, inMine.get(at), inNext.get(at)] : [at, mine.length, next.length]
    if (to.includes(undefined)) continue
    const between = [old, mine, next].map((list, n) => list.slice(from[n], to[n]).join('')) as Texts
    merged += mergeChanged(between, unit) + (old[at] ?? '')
    from = to.map((end) => Number(end) + 1)
  }
  return merged
}

/** What stands between two places that are the same in all three. */
const mergeChanged = (texts: Texts, unit: RegExp): string => {
  const [before, edited, after] = texts
  if (edited === before || edited === after) return after
  if (after === before || unit === WORDS) return edited
  if (before === '') return edited + after
  if (unit === BLOCKS) return merge(texts, LINES)
  const [old, mine, next] = split(texts, LINES)
  // Otherwise the person wrote something else there.
  const sameLines = old.length === mine.length && old.length === next.length
  return sameLines
    ? old.map((line, n) => merge([line, mine[n] ?? '', next[n] ?? ''], WORDS)).join('')
    : edited
}

const split = (texts: Texts, unit: RegExp) =>
  texts.map((text) => text.split(unit)) as [string[], string[], string[]]
