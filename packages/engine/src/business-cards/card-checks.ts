/*
 * Turns unknown input into card fields and photos that can be stored, or throws a text from
 * `CARDS_STORE_COPY`. `checkFields` walks `CARD_FIELDS`, so other keys never reach a card, and
 * cleans each given value. Strict mode refuses bad values; lenient mode drops or cuts them.
 */
import {
  CARD_FIELDS,
  type CardField,
  type CardFields,
  type CardImage,
  EMPTY_CARD_FIELDS,
  fields,
  IMAGE_MAX_BASE64,
  IMAGE_TYPES,
} from '@pelmoria/contract'
import { cut } from '../core'
import { CARDS_STORE_COPY } from './texts'

const TEXT_MAX = 200
const MEMO_MAX = 2000
const CONTROLS = /[^ -~\x80-\uffff]/g
const CONTROLS_BUT_LINE_FEED = /[^\n -~\x80-\uffff]/g
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/

/**
 * All fields, cleaned. Missing ones come from `base`. With `lenient`, invalid values are dropped or cut instead of
 * refused.
 */
export const checkFields = (
  value: unknown,
  base: CardFields = EMPTY_CARD_FIELDS,
  lenient = false,
): CardFields => {
  const given = fields(value)
  const checked = { ...EMPTY_CARD_FIELDS }
  for (const field of CARD_FIELDS) {
    // An explicit undefined counts as left out, so the field keeps its value from `base`. An empty
    // string counts as given and clears the field.
    const present = Object.hasOwn(given, field) && given[field] !== undefined
    checked[field] = present ? clean(field, given[field], lenient) : base[field]
  }
  return checked
}

const clean = (field: CardField, value: unknown, lenient: boolean): string => {
  if (typeof value !== 'string') {
    if (lenient) return ''
    throw new Error(CARDS_STORE_COPY.badText)
  }
  const [controls, max] = field === 'memo' ? [CONTROLS_BUT_LINE_FEED, MEMO_MAX] : [CONTROLS, TEXT_MAX]
  // Each control character becomes one space, so "a\r\nb" in a memo becomes "a \nb". Length is
  // measured after trimming.
  const cleaned = value.replace(controls, ' ').trim()
  if (cleaned.length > max && !lenient) throw new Error(CARDS_STORE_COPY.badText)
  // The cut can leave a space at the end, hence the second trim.
  return cut(cleaned, max).trim()
}

/** Whether the fields contain a name, a company or a way to contact the person. */
export const hasContent = ({ name, company, mobile, tel, email }: CardFields): boolean =>
  Boolean(name || company || mobile || tel || email)

export const checkCardImage = (value: unknown): CardImage => {
  const { mediaType, data } = fields(value)
  if (typeof mediaType !== 'string' || !IMAGE_TYPES.includes(mediaType) || typeof data !== 'string') {
    throw new Error(CARDS_STORE_COPY.badImage)
  }
  // This limit counts base64 characters, not decoded bytes.
  if (data.length > IMAGE_MAX_BASE64) throw new Error(CARDS_STORE_COPY.bigImage)
  if (!BASE64.test(data)) throw new Error(CARDS_STORE_COPY.badImage)
  return { mediaType, data }
}
