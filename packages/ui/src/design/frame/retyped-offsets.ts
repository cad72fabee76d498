import { AT_ATTR, escapeText, TYPED_BREAK } from '@pelmoria/contract'

export interface TypedWords {
  at: number
  text: string
}

/** Has one group, so `split` puts the offsets at the odd indexes. */
const MARK = new RegExp(` ${AT_ATTR}="(\\d+)"`)
const REST_OF_START_TAG = /^(?:"[^"]*"|'[^']*'|[^"'>])*>/

const restOfTag = (part = '') => REST_OF_START_TAG.exec(part)?.[0] ?? ''

/**
 * Returns `part`, the old page from one element's offset mark to the next, with the typed text. A typed line break also
 * changes the element's style, so its start tag then comes from `now`, the same part of the new page.
 */
const retyped = (part: string, now: string | undefined, text: string): string => {
  const tag = restOfTag(part)
  const end = part.indexOf('<', tag.length)
  return [
    text.includes(TYPED_BREAK) ? restOfTag(now) : tag,
    escapeText(text.replaceAll(TYPED_BREAK, '\n')),
    end < 0 ? '' : part.slice(end),
  ].join('')
}

/**
 * The new offset of each element, if typing this text into the element at `at` is all that has changed. Otherwise null.
 */
export const retypedOffsets = (
  before: string,
  after: string,
  { at, text }: TypedWords,
): ReadonlyMap<number, number> | null => {
  const [old, now] = [before.split(MARK), after.split(MARK)]
  const offsets = new Map<number, number>()
  const isSame = old.every((part, place) => {
    if (place % 2 === 0)
      return now[place] === (old[place - 1] === `${at}` ? retyped(part, now[place], text) : part)
    offsets.set(Number(part), Number(now[place]))
    return true
  })
  return isSame && old.length === now.length ? offsets : null
}

/** The offsets in a page. `MARK` captures them, so `split` puts them at the odd indexes. */
const offsetsIn = (page: string) =>
  page.split(MARK).flatMap((part, place) => (place % 2 ? [Number(part)] : []))

/**
 * Maps each element's old offset to its new one, by the order in the document. Only for changes that remove no element.
 * They may add elements at the end, as the first speaker notes of a slide do.
 */
export const offsetsInOrder = (before: string, after: string): ReadonlyMap<number, number> | null => {
  const now = offsetsIn(after)
  const offsets = offsetsIn(before).map((at, place) => [at, now[place] ?? -1] as const)
  return offsets.length <= now.length ? new Map(offsets) : null
}

/** An element's other attributes and the text before its first child, given the page after its offset attribute. */
const startOf = (part = '') => /^[^<]*/.exec(part)?.[0]

const tagNameBefore = (part = '') => part.slice(part.lastIndexOf('<'))

/** Describes the element whose offset is `parts[mark]`: its tag, attributes and first text. */
const startAt = (parts: string[], mark: number) =>
  `${tagNameBefore(parts[mark - 1])}${startOf(parts[mark + 1])}`

/** Like `startAt`, but without the attributes. */
const wordsAt = (parts: string[], mark: number): string => {
  const rest = parts[mark + 1] ?? ''
  const tag = restOfTag(rest)
  return tagNameBefore(parts[mark - 1]) + rest.slice(tag.length, rest.indexOf('<', tag.length))
}

/**
 * Maps the old offset of each unchanged element to its new one. Null if the text of the element at `at` has changed, or
 * if elements were added, removed or moved. `old` and `now` are the pages split at `MARK`, which puts the offsets at
 * the odd indexes.
 */
const offsetsInPlace = (old: string[], now: string[], at?: number): ReadonlyMap<number, number> | null => {
  const place = old.indexOf(`${at}`)
  const isPlaceLost = at !== undefined && (place < 0 || wordsAt(old, place) !== wordsAt(now, place))
  if (isPlaceLost || old.length !== now.length) return null

  const offsets = new Map<number, number>()
  const [removed, added] = [new Set<string | undefined>(), new Set<string | undefined>()]
  for (let mark = 1; mark < old.length; mark += 2) {
    const [was, is] = [startOf(old[mark + 1]), startOf(now[mark + 1])]
    if (was === is || mark === place) offsets.set(Number(old[mark]), Number(now[mark]))
    if (was === is) continue
    removed.add(was)
    added.add(is)
  }
  // If an element disappeared in one place and appeared in another, it was moved, not retyped.
  return [...added].some((start) => removed.has(start)) ? null : offsets
}

type Describe = typeof wordsAt

/**
 * The offsets of the elements whose description occurs once in the page. `parts` is the page split at `MARK`, which
 * puts the offsets at the odd indexes.
 */
const uniqueElements = (parts: string[], describe: Describe): ReadonlyMap<string, number> => {
  const offsets = new Map<string, number>()
  for (let mark = 1; mark < parts.length; mark += 2) {
    const element = describe(parts, mark)
    offsets.set(element, offsets.has(element) ? -1 : Number(parts[mark]))
  }
  return new Map([...offsets].filter(([, at]) => at >= 0))
}

const offsetsOfUnique = (old: string[], now: string[], describe: Describe): Map<number, number> => {
  const found = uniqueElements(now, describe)
  const offsets = new Map<number, number>()
  for (const [element, from] of uniqueElements(old, describe)) {
    const to = found.get(element)
    if (to !== undefined) offsets.set(from, to)
  }
  return offsets
}

/**
 * Maps the old offsets to the new ones for the elements that somebody else's change did not touch. Null if it changed
 * the text of the element at `at`, or if that element cannot be told from others after some were added, removed or
 * moved. Without `at`, null only if no element is found again.
 */
export const offsetsAround = (
  before: string,
  after: string,
  at?: number,
): ReadonlyMap<number, number> | null => {
  const [old, now] = [before.split(MARK), after.split(MARK)]
  const inPlace = offsetsInPlace(old, now, at)
  if (inPlace?.size) return inPlace
  const offsets = offsetsOfUnique(old, now, startAt)
  if (at === undefined) return offsets.size > 0 ? offsets : null
  const to = offsets.get(at) ?? offsetsOfUnique(old, now, wordsAt).get(at)
  return to === undefined ? null : offsets.set(at, to)
}
