import { spelledNumber, to15Digits } from './numbers-in-texts'

type ErrorCode = '#ERROR!' | '#NAME?' | '#REF!' | '#VALUE!' | '#DIV/0!' | '#NUM!' | '#N/A' | '#CYCLE!'

interface CellError {
  error: ErrorCode
}

/** Null is a blank. */
export type CellValue = number | string | boolean | null | CellError

/** What an expression gives: one value, or a range's values row by row. */
export type Operand = CellValue | CellValue[]

/**
 * The maximum length of a computed text. Thirty cells that each double the previous one would exceed the limit of
 * strings.
 */
const MAX_JOINED_LENGTH = 1_000_000

export const isError = (value: CellValue): value is CellError => typeof value === 'object' && value !== null

export const first = (operand: Operand = null): CellValue =>
  Array.isArray(operand) ? (operand[0] ?? null) : operand

export const toNum = (value: CellValue): number | CellError => {
  if (isError(value)) return value
  if (typeof value !== 'string' || value === '') return Number(value)
  return spelledNumber(value.replaceAll(',', '')) ?? { error: '#VALUE!' }
}

/**
 * Compares with a tolerance, since computed decimals may differ in their last bits. Different whole numbers are never
 * the same.
 */
export const isSame = (a: number, b: number): boolean => {
  const gap = Math.abs(a - b)
  return gap < 1 && gap <= Math.abs(a) * 2 ** -48
}

export const toStr = (value: CellValue): string | CellError => {
  if (isError(value)) return value
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return String(typeof value === 'number' ? to15Digits(value) : (value ?? ''))
}

export const toBool = (value: CellValue): boolean | CellError => {
  if (isError(value)) return value
  return typeof value === 'string' ? value !== '' && value.toUpperCase() !== 'FALSE' : Boolean(value)
}

/** The values as one text, or the first error among them. */
export const joined = (values: CellValue[]): string | CellError => {
  let all = ''
  for (const value of values) {
    const text = toStr(value)
    if (isError(text)) return text
    all += text
    if (all.length > MAX_JOINED_LENGTH) return { error: '#VALUE!' }
  }
  return all
}
