/*
 * Turns unknown request params into typed edits, or refuses them. `designEditOf` checks a single
 * record, `placedEditOf` adds its offset, and the request functions add the file name and the
 * base. The record checks return null, while the request functions throw an error with a text from
 * `EDIT_COPY`. Records are rebuilt from checked values instead of being passed through.
 */
import {
  type DesignEdit,
  type EditRecord,
  fields,
  finite,
  MAX_BATCH_EDITS,
  MAX_EDIT_TEXT,
  MAX_SLIDE_NOTES,
} from '@pelmoria/contract'
import { srcOf } from './picture-path'
import { commentEditOf } from './stored-comment'
import { styleOf } from './style-values'
import { EDIT_COPY } from './texts'
import { isWholeNumber, keysOf } from './value-checks'

const isTextUpTo = (max: number, value: unknown): value is string =>
  typeof value === 'string' && value.length <= max

/** The record itself if it has exactly these two keys, with numbers. Null otherwise. */
const numbersOf = <Key extends string>(value: unknown, ...keys: [Key, Key]): Record<Key, number> | null =>
  keysOf(value) === keys.sort().join(' ') && keys.every((key) => finite(fields(value)[key]) !== undefined)
    ? (value as Record<Key, number>)
    : null

/**
 * Accepts a record with exactly one known key. `applyEdits` calls it again, so edits that did not
 * come through a request are checked too.
 */
export const designEditOf = (value: unknown): EditRecord | null => {
  // Several keys come joined by blanks, so a record with both "notes" and "text" matches no case
  // and ends in null.
  const kind = keysOf(value)
  const given = fields(value)[kind]
  switch (kind) {
    case 'text':
      // An empty text is valid and clears the element; the same holds for notes.
      return isTextUpTo(MAX_EDIT_TEXT, given) ? { text: given } : null
    case 'notes':
      return isTextUpTo(MAX_SLIDE_NOTES, given) ? { notes: given } : null
    case 'src':
      return srcOf(given) ? { src: given } : null
    case 'move': {
      // Only the shape and finiteness are checked here. Values out of range are accepted and
      // clamped when the edit is applied.
      const move = numbersOf(given, 'x', 'y')
      return move && { move }
    }
    case 'size': {
      const size = numbersOf(given, 'w', 'h')
      return size && { size }
    }
    case 'style': {
      const style = styleOf(given)
      return style && { style }
    }
    case 'comment': {
      const comment = commentEditOf(given)
      return comment && { comment }
    }
    default:
      return null
  }
}

const placedEditOf = (value: unknown): DesignEdit | null => {
  const { at, edit } = fields(value)
  const record = designEditOf(edit)
  // Whether an element starts at `at` is only known once the page has been parsed.
  return record && isWholeNumber(at) ? { at, edit: record } : null
}

/** The checked params of a method that makes one edit. */
export const editRequestOf = (params: unknown): { name: string; base: number } & DesignEdit => {
  const { name, base } = fields(params)
  // The offset and the edit lie beside `name` and `base`, so extra keys in `params` are tolerated
  // here.
  const placed = placedEditOf(params)
  if (typeof name !== 'string' || typeof base !== 'number' || !placed) throw new Error(EDIT_COPY.editBadValue)
  return { name, base, ...placed }
}

/** The checked params of a batch method. */
export const batchRequestOf = (params: unknown): { name: string; base: number; edits: DesignEdit[] } => {
  const { name, base, edits } = fields(params)
  const wellFormed = typeof name === 'string' && typeof base === 'number' && Array.isArray(edits)
  // The limit is checked before any entry is looked at. An empty list passes.
  if (!wellFormed || edits.length > MAX_BATCH_EDITS) throw new Error(EDIT_COPY.editBatchBad)
  const checked = edits.map((entry) => {
    // Unlike a single request, an entry may hold nothing but these two keys. One bad entry refuses
    // the whole batch.
    const placed = keysOf(entry) === 'at edit' ? placedEditOf(entry) : null
    if (!placed) throw new Error(EDIT_COPY.editBatchBad)
    return placed
  })
  return { name, base, edits: checked }
}

/** The checked `name` of an undo or redo method. */
export const frameNameOf = (params: unknown): string => {
  const { name } = fields(params)
  // Checks only the type; an empty name passes.
  if (typeof name !== 'string') throw new Error(EDIT_COPY.editNoFile)
  return name
}
