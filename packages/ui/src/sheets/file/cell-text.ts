// What a text in a cell stands for.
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

/** The value to store for what the person typed. Null removes the cell. */
export const typed = (input: string): StoredValue => {
  const text = input.trim()
  if (text === '') return null
  if (text.startsWith('=')) return text
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase() === 'true'
  return (/^-?\d/.test(text) ? plainNumber(text) : undefined) ?? input
}
