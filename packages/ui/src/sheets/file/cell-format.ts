/*
 * Defines the formats that a cell can have, reads them from unchecked JSON, and turns a value into
 * the text shown for it. The types are derived from the constant lists that formatOf checks
 * against, so a new option belongs in its list, and a new number format also needs a case in
 * display.
 */
import { isRecord } from '@pelmoria/contract'
import { dayText } from '../formula/numbers-in-texts'
import { type CellValue, isError, toStr } from '../formula/values'

export const NUM_FORMATS = ['number', 'krw', 'usd', 'percent', 'date', 'text'] as const
const FILLS = ['yellow', 'green', 'red', 'gray'] as const
const ALIGNS = ['left', 'center', 'right'] as const

export type NumFormat = (typeof NUM_FORMATS)[number]

export interface CellFormat {
  bold?: boolean
  num?: NumFormat
  align?: (typeof ALIGNS)[number]
  fill?: (typeof FILLS)[number]
}

/**
 * Unknown fields are left out, not set to undefined, because a merge such as the one in formatAt
 * would let undefined override an earlier entry. "bold: false" is kept, so it can switch off an
 * earlier bold.
 */
export const formatOf = (json: unknown): CellFormat => {
  if (!isRecord(json)) return {}
  const num = NUM_FORMATS.find((known) => known === json.num)
  const align = ALIGNS.find((known) => known === json.align)
  const fill = FILLS.find((known) => known === json.fill)
  return {
    ...(typeof json.bold === 'boolean' && { bold: json.bold }),
    ...(num && { num }),
    ...(align && { align }),
    ...(fill && { fill }),
  }
}

/** "negative" shows no sign for numbers that round to zero. */
const withDecimals = (minimumFractionDigits: number, maximumFractionDigits: number) =>
  new Intl.NumberFormat('en-US', { minimumFractionDigits, maximumFractionDigits, signDisplay: 'negative' })

const PLAIN = withDecimals(0, 6)
const CENTS = withDecimals(2, 2)
const TENTHS = withDecimals(0, 1)

/** The text that a cell shows. */
export const display = (value: CellValue, { num = 'number' }: CellFormat): string => {
  if (isError(value)) return value.error
  if (typeof value !== 'number') return String(toStr(value))
  switch (num) {
    case 'number':
      return PLAIN.format(value)
    case 'krw':
      // Rounds to whole won first: 1234.5 shows as ₩1,235.
      return `₩${PLAIN.format(Math.round(value))}`
    case 'usd':
      return `$${CENTS.format(value)}`
    case 'percent':
      // The stored value is a fraction: 0.1256 shows as 12.6%.
      return `${TENTHS.format(value * 100)}%`
    case 'date':
      // Shows the bare number if dayText has no day for it.
      return dayText(value) ?? String(value)
    case 'text':
      return String(toStr(value))
  }
}
