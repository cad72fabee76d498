// What a text in a cell stands for.
import { dayNumber, plainNumber, to15Digits } from '../formula/numbers-in-texts'
import type { NumFormat } from './cell-format'
import type { StoredValue } from './sheet-file'

export const isFormula = (value: StoredValue): value is `=${string}` =>
  typeof value === 'string' && value.length > 1 && value.startsWith('=')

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
  if (num === 'text') return input
  return shownNumber(text, num) ?? (/^-?\d/.test(text) ? plainNumber(text) : undefined) ?? input
}
