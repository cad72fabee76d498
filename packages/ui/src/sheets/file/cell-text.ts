// Converts between the text that a person types into a cell and the stored value.
import { dayNumber, parseShownNumber, plainNumber } from '../formula/numbers-in-texts'
import { takesCell } from '../formula/takes-cell'
import { tokenize } from '../formula/tokenize'
import type { NumFormat } from './cell-format'
import type { StoredValue } from './sheet-file'

export const isFormula = (value: StoredValue): value is `=${string}` =>
  typeof value === 'string' && value.length > 1 && value.startsWith('=')

/** Replaces line breaks by a symbol, since an input element would remove them. */
export const inOneLine = (text: string): string => text.replace(/\r\n?|\n/g, '↵')
export const withLineBreaks = (text: string): string => text.replaceAll('↵', '\n')

const MARKS = new Map<NumFormat | undefined, RegExp>([
  ['krw', /[₩원]/],
  ['usd', /\$/],
  ['percent', /%/],
  ['number', /[₩원$]/],
])

/** The format that shows a number as it is typed, such as 1,200원 or 10%. */
export const formatTyped = (text: string): NumFormat | undefined =>
  parseShownNumber(text) === undefined ? undefined : [...MARKS].find(([, mark]) => mark.test(text))?.[0]

/** A day without a year, such as 12/27, 12.27 or 12월 27일. */
const DAY_OF_YEAR = /^(\d{1,2})(?:[-./] ?|월 ?)(\d{1,2})[.일]?$/
/** A date with a short year, such as 26.12.27, or the birthday 85. 3. 1. */
const SHORT_YEAR = /^(\d\d)(?=([-./년]) ?\d{1,2}(?:\2|월) ?\d{1,2}[.일]?$)/
const withCentury = (year: string) => (Number(year) < 50 ? `20${year}` : `19${year}`)

/** Reads a text in the cell's own format as a number. If it stayed a text, sums would leave it out. */
const numberShownAs = (text: string, num: NumFormat | undefined): number | undefined => {
  if (num === 'date') {
    const day = text.replace(DAY_OF_YEAR, `${new Date().getFullYear()}-$1-$2`)
    return dayNumber(day.replace(SHORT_YEAR, withCentury))
  }
  // In a percent cell both 15 and 0.15 mean 15%.
  if (num === 'percent' && Math.abs(plainNumber(text) ?? 0) >= 1) return parseShownNumber(`${text}%`)
  return MARKS.get(num)?.test(text) ? parseShownNumber(text) : undefined
}

/** Adds missing closing brackets, as other programs do. A formula that ends in the middle, such as "=SUM(", stays. */
const withClosedBrackets = (formula: string): string => {
  if (takesCell(formula)) return formula
  const kinds = tokenize(formula.slice(1))?.map(({ kind }) => kind) ?? []
  const open = kinds.filter((kind) => kind === '(').length - kinds.filter((kind) => kind === ')').length
  return formula + ')'.repeat(Math.max(0, open))
}

/** Converts typed text to the value to store in a cell of this format. Null removes the cell. */
export const parseTyped = (input: string, num?: NumFormat): StoredValue => {
  const text = input.trim()
  if (text === '') return null
  if (text.startsWith('=')) return withClosedBrackets(text)
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase() === 'true'
  if (num === 'text') return input
  return numberShownAs(text, num) ?? (/^-?\d/.test(text) ? plainNumber(text) : undefined) ?? input
}
