// What a text in a cell stands for.
import { to15Digits } from '../formula/values'
import { dayNumber, type NumFormat } from './cell-format'
import type { StoredValue } from './sheet-file'

const PLAIN_NUMBER = /^(?!0\d)-?(?=\.?\d)(?:[1-9]\d{0,2}(?:,\d{3})+|\d*)(?:\.\d+)?$/

export const isFormula = (value: StoredValue): value is `=${string}` =>
  typeof value === 'string' && value.length > 1 && value.startsWith('=')

/** The number that a text spells. None for 007, for 1,3,5 and for a whole number that would lose digits. */
export const plainNumber = (text: string): number | undefined => {
  const trimmed = text.trim()
  if (!PLAIN_NUMBER.test(trimmed)) return undefined
  const digits = trimmed.replaceAll(',', '')
  const number = Number(digits)
  const isKept = digits.includes('.')
    ? Number.isFinite(number)
    : String(Math.abs(number)) === digits.replace(/^-?0*(?=\d)/, '')
  return isKept ? number : undefined
}

/** The number that a cell of this format would show so. Left as a text, it would be missing from every sum. */
const shownNumber = (text: string, num: NumFormat | undefined): number | undefined => {
  switch (num) {
    case 'krw':
      return plainNumber(text.replace(/^(-?)₩ ?/, '$1').replace(/원$/, ''))
    case 'usd':
      return plainNumber(text.replace(/^(-?)\$ ?/, '$1'))
    case 'percent': {
      const number = text.endsWith('%') ? plainNumber(text.slice(0, -1)) : undefined
      return number === undefined ? undefined : to15Digits(number / 100)
    }
    case 'date':
      return dayNumber(text)
    default:
      return undefined
  }
}

/** The value to store for what the person typed into a cell of this format. Null removes the cell. */
export const typed = (input: string, num?: NumFormat): StoredValue => {
  const text = input.trim()
  if (text === '') return null
  if (text.startsWith('=')) return text
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase() === 'true'
  return shownNumber(text, num) ?? (/^-?\d/.test(text) ? plainNumber(text) : undefined) ?? input
}
