// A design page runs scripts that an AI wrote, so nothing it posts is trusted before it has passed here.

import {
  clamp,
  type DesignMessage,
  type ElementBox,
  embedUrl,
  type Fields,
  FRAME_KEYS,
  fields,
  finite,
  isElementOffset,
  isRecord,
  DESIGN_PAGE_LIMITS as LIMITS,
  MAX_EDIT_TEXT,
  MAX_PX,
  MAX_SLIDE_NOTES,
  type MorphRect,
  type PageBox,
  type PageEdit,
  type SelectionItem,
  type SiteEmbed,
  STYLE_KEYS,
} from '@pelmoria/contract'

/**
 * Letters and digits of any script are allowed, which needs the `u` flag: `제목` passes, `a b` does
 * not.
 */
const MORPH_ID = /^[\p{L}\p{N}_-]{1,64}$/u
const TAG = /^[a-z][a-z0-9-]*$/
/**
 * Leaves out quotes, angle brackets, colons and semicolons, so a value cannot end the attribute or
 * declaration it is put into. `rgb(0, 0, 0)` passes, and so does an empty string.
 */
const STYLE_WORD = /^[\w\s.,()%#-]{0,60}$/

/**
 * Anything but a string becomes empty, so a missing text does not refuse the whole message.
 */
const cut = (value: unknown, length: number) => (typeof value === 'string' ? value.slice(0, length) : '')
/**
 * Rounding comes after clamping, so the result stays in range only if both bounds are integers.
 */
const clampToInteger = (value: number, min: number, max: number) => Math.round(clamp(value, min, max))
const clampToHundredths = (value: number, min: number, max: number) =>
  Math.round(clamp(value, min, max) * 100) / 100
const styleWord = (value: unknown) => (typeof value === 'string' && STYLE_WORD.test(value) ? value : '')

/**
 * The cut comes before the test, so a tag of 45 letters is accepted as its first 40. Upper case is
 * refused.
 */
const tagOf = (value: unknown): string | null => {
  const tag = cut(value, 40)
  return TAG.test(tag) ? tag : null
}

/**
 * Narrows the named fields to numbers for the caller. The comparison with undefined lets 0 pass.
 */
const hasNumbers = <Name extends string>(
  record: Fields,
  ...names: Name[]
): record is Fields & Record<Name, number> => names.every((name) => finite(record[name]) !== undefined)

/**
 * All four numbers must be there, but a number out of range is moved to the nearest bound instead
 * of refusing the box. Callers raise the minimums or choose a finer rounding.
 */
const boxOf = (
  record: Fields,
  { minPlace = -MAX_PX, minSize = 0, round = clampToInteger } = {},
): PageBox | null =>
  hasNumbers(record, 'x', 'y', 'w', 'h')
    ? {
        x: round(record.x, minPlace, MAX_PX),
        y: round(record.y, minPlace, MAX_PX),
        w: round(record.w, minSize, MAX_PX),
        h: round(record.h, minSize, MAX_PX),
      }
    : null

/** The entries that `read` accepts, the first of each key only. Null for no list, or one that is too long. */
const listOf = <Item>(
  value: unknown,
  max: number,
  read: (entry: Fields) => Item | null,
  keyOf: (item: Item) => unknown = (item) => item,
): Item[] | null => {
  // The limit counts the raw entries, before any is read, so invalid and repeated ones count too.
  if (!Array.isArray(value) || value.length > max) return null
  // Without `keyOf` the key is the object that `read` has just built, so equal entries are all
  // kept. The map keeps them in the order sent.
  const kept = new Map<unknown, Item>()
  for (const entry of value) {
    const item = read(fields(entry))
    if (item && !kept.has(keyOf(item))) kept.set(keyOf(item), item)
  }
  // An empty array is truthy, so the `items &&` of the callers stops only at null.
  return [...kept.values()]
}

const morphRectOf = (entry: Fields): MorphRect | null => {
  const box = boxOf(entry)
  return box && typeof entry.id === 'string' && MORPH_ID.test(entry.id) ? { id: entry.id, ...box } : null
}

const elementBoxOf = (entry: Fields): ElementBox | null => {
  const box = boxOf(entry)
  return box && isElementOffset(entry.at) ? { at: entry.at, ...box } : null
}

const siteEmbedOf = (entry: Fields): SiteEmbed | null => {
  const box = boxOf(entry, { minSize: 1 })
  const url = embedUrl(entry.url)
  return box && url ? { url, ...box } : null
}

/**
 * Box, tag, offset and translate are required. Every other field has a fallback, so a bad style
 * value does not cost the entry.
 */
const selItemOf = (value: unknown): SelectionItem | null => {
  const item = fields(value)
  const box = boxOf(item, { round: clampToHundredths })
  const tag = tagOf(item.tag)
  const { at } = item
  if (!box || !tag || !isElementOffset(at) || !hasNumbers(item, 'tx', 'ty')) return null
  const style = fields(item.style)
  const inline: SelectionItem['inline'] = {}
  // Goes through the known keys, not the page's, so no other property gets in. An empty or
  // overlong value leaves its key out.
  for (const key of STYLE_KEYS) {
    const written = fields(item.inline)[key]
    if (typeof written === 'string' && written.length >= 1 && written.length <= 80) inline[key] = written
  }
  return {
    at,
    ...box,
    tx: clampToHundredths(item.tx, -MAX_PX, MAX_PX),
    ty: clampToHundredths(item.ty, -MAX_PX, MAX_PX),
    dw: clampToHundredths(finite(item.dw) ?? 0, 0, 2000),
    dh: clampToHundredths(finite(item.dh) ?? 0, 0, 2000),
    tag,
    text: item.text === true,
    img: item.img === true && tag === 'img',
    style: {
      fontSize: clamp(finite(style.fontSize) ?? 0, 0, 2000),
      fontWeight: styleWord(style.fontWeight),
      fontStyle: styleWord(style.fontStyle),
      textAlign: styleWord(style.textAlign),
      lineHeight: styleWord(style.lineHeight),
      letterSpacing: styleWord(style.letterSpacing),
      color: styleWord(style.color),
    },
    inline,
  }
}

/** Moves and sizes are not clamped: the engine's own check has the bounds. */
const editOf = (value: unknown): PageEdit | null => {
  // The first kind found decides, in the order text, move, size. If it is invalid, the others are
  // not tried. The result is built anew, so extra fields are dropped.
  const { text, move, size } = fields(value)
  // A text that is too long is refused, not cut, because a cut one would be saved in place of the
  // full words.
  if (typeof text === 'string') return text.length <= MAX_EDIT_TEXT ? { text } : null
  if (isRecord(move)) return hasNumbers(move, 'x', 'y') ? { move: { x: move.x, y: move.y } } : null
  if (isRecord(size)) return hasNumbers(size, 'w', 'h') ? { size: { w: size.w, h: size.h } } : null
  return null
}

/**
 * Text edits give null here, which makes the `edits` case refuse the whole list.
 */
const placementOf = ({ at, edit: proposed }: Fields) => {
  const edit = editOf(proposed)
  return edit && !('text' in edit) && isElementOffset(at) ? { at, edit } : null
}

/**
 * Each case builds a new object from checked fields, so nothing else that was sent reaches the
 * caller. Null means that the message is to be ignored.
 */
export const readDesignMessage = (data: unknown): DesignMessage | null => {
  const record = fields(data)
  const { source, type, at } = record
  if (source !== 'pelmoria-design') return null
  switch (type) {
    case 'ready':
    case 'live':
    case 'left':
      return { type }
    case 'unload':
      return { type, name: cut(record.name, LIMITS.pageName) }
    case 'height':
      // A height of 50 becomes 120 and 9000 becomes 8000, but a height that is no number refuses
      // the message.
      return hasNumbers(record, 'height') ? { type, height: clampToInteger(record.height, 120, 8000) } : null
    case 'deck':
      return {
        type,
        steps: clampToInteger(finite(record.steps) ?? 0, 0, LIMITS.steps),
        notes: cut(record.notes, MAX_SLIDE_NOTES),
      }
    case 'morph': {
      const items = listOf(record.items, LIMITS.elements, morphRectOf, ({ id }) => id)
      // The second, smaller limit applies to the entries that were accepted: of 60 valid ones the
      // first 50 stay.
      return items && { type, items: items.slice(0, LIMITS.morphs) }
    }
    case 'boxes': {
      const items = listOf(record.items, LIMITS.elements, elementBoxOf, (box) => box.at)
      return items && { type, items }
    }
    // No key is given, because a page may show the same website twice.
    case 'embeds': {
      const items = listOf(record.items, LIMITS.embeds, siteEmbedOf)
      return items && { type, items }
    }
    // Only the tag is required. An invalid offset becomes null, so an element without one can
    // still be picked.
    case 'picked': {
      const tag = tagOf(record.tag)
      if (!tag) return null
      return {
        type,
        at: isElementOffset(at) ? at : null,
        tag,
        selector: cut(record.selector, 500),
        text: cut(record.text, LIMITS.pickedText),
        html: cut(record.html, LIMITS.pickedHtml),
      }
    }
    // A negative place moves to 0 without shortening the box: x -5 with w 10 gives x 0 and w 10.
    case 'region': {
      const box = boxOf(record, { minPlace: 0, minSize: 1 })
      const count = clampToInteger(finite(record.count) ?? 0, 0, 1000)
      return box && { type, ...box, text: cut(record.text, LIMITS.regionText), count }
    }
    case 'selection': {
      const items = listOf(record.items, LIMITS.elements, selItemOf, (item) => item.at)
      return items && { type, items }
    }
    case 'edit': {
      const edit = editOf(record.edit)
      return edit && isElementOffset(at) ? { type, at, edit } : null
    }
    case 'typing': {
      const { at, edit: typed } = fields(record.words)
      const edit = editOf(typed)
      // Invalid words become null instead of refusing the message. `EditTurns` takes null as the
      // end of the typing.
      return { type, words: isElementOffset(at) && edit && 'text' in edit ? { at, edit } : null }
    }
    case 'busy':
      return { type, busy: record.busy === true }
    case 'edits': {
      // A non-null `items` proves that `record.items` is an array. The lengths can be compared
      // because `listOf` has no key here and so drops no repeated edits.
      const items = listOf(record.items, LIMITS.elements, placementOf)
      // If one edit is invalid, refuse them all: half of a gesture must not be saved.
      return items?.length && items.length === (record.items as unknown[]).length ? { type, items } : null
    }
    case 'edit-miss':
      return { type, text: record.text === true }
    case 'key': {
      // Returns the known constant, not the value sent, which also gives it the right type.
      const key = FRAME_KEYS.find((known) => known === record.key)
      return key ? { type, key, shift: record.shift === true } : null
    }
    case 'wheel': {
      // The numbers only have to be finite. They are passed on without bounds.
      if (!hasNumbers(record, 'dx', 'dy', 'x', 'y')) return null
      const { dx, dy, x, y } = record
      return { type, dx, dy, x, y, zooms: record.zooms === true }
    }
    default:
      return null
  }
}

/** Leaves out the websites of an origin. Used for the application's own pages, which must not be laid over a design. */
export const layable = (items: readonly SiteEmbed[], origin: string): SiteEmbed[] =>
  items.filter(({ url }) => new URL(url).origin !== origin)
