/*
 * Computes the operators of a formula from values that are already evaluated, and ranks them for
 * the parser. An error operand is returned as the result, the left one first. The COUNTIF test
 * shares the comparison helpers at the end, so both ignore case in texts and allow the tolerance
 * of isSame between numbers.
 */
import { spelledNumber } from './numbers-in-texts'
import { type CellValue, isError, isSame, joined, toNum, toStr } from './values'

/**
 * A higher number binds tighter. applyBinary recognizes comparisons by level 1, so no other
 * operator may have that level.
 */
export const PREC = new Map(
  Object.entries({
    '=': 1,
    '<>': 1,
    '<': 1,
    '>': 1,
    '<=': 1,
    '>=': 1,
    '&': 2,
    '+': 3,
    '-': 3,
    '*': 4,
    '/': 4,
    '^': 5,
  }),
)

export const applyUnary = (op: string, operand: CellValue): CellValue => {
  const number = toNum(operand)
  if (isError(number) || op === '+') return number
  return op === '%' ? number / 100 : -number
}

export const applyBinary = (op: string, left: CellValue, right: CellValue): CellValue => {
  if (isError(left)) return left
  if (isError(right)) return right
  if (op === '&') return joined([left, right])
  const isComparison = PREC.get(op) === 1
  // A blank counts as 0 beside a number. One text or boolean makes it a comparison of texts:
  // 10<"9" is true, since "1" sorts before "9".
  if (isComparison)
    return isNumeric(left) && isNumeric(right)
      ? compareNumbers(op, left ?? 0, right ?? 0)
      : compare(op, lowerText(left), lowerText(right))

  const a = toNum(left)
  const b = toNum(right)
  if (isError(a)) return a
  if (isError(b)) return b
  if (op === '+') return a + b
  if (op === '-') return isSame(a, b) ? 0 : a - b // a rounding error counts as 0
  if (op === '*') return a * b
  if (op === '/') return b === 0 ? { error: '#DIV/0!' } : a / b
  return Number.isFinite(a ** b) ? a ** b : { error: '#NUM!' }
}

/** The test that COUNTIF and SUMIF put to each value, from a text such as ">=10" or "완료". */
export const criterion = (wanted: CellValue): ((value: CellValue) => boolean) => {
  if (isError(wanted)) return () => false
  const text = lowerText(wanted)
  // The two-character operators come first, or "<>5" would be read as "<" and ">5".
  const written = /^(?:<>|<=|>=|[=<>])?/.exec(text)?.[0] ?? ''
  const op = written || '='
  const operand = text.slice(written.length)
  const limit = typeof wanted === 'number' ? wanted : spelledNumber(operand)
  return (value) => {
    if (isError(value)) return false
    if (limit === undefined) return compare(op, lowerText(value), operand)
    const number = typeof value === 'string' ? spelledNumber(value) : value
    // Blanks, booleans and texts without a number pass only "<>", so a blank does not count for
    // "=0".
    return typeof number === 'number' ? compareNumbers(op, number, limit) : op === '<>'
  }
}

const isNumeric = (value: CellValue): value is number | null => value === null || typeof value === 'number'

const lowerText = (value: string | number | boolean | null): string => String(toStr(value)).toLowerCase()

/**
 * Numbers within the tolerance are made identical first: 0.1+0.2 is then <= 0.3 and not > 0.3.
 */
const compareNumbers = (op: string, a: number, b: number): boolean => compare(op, a, isSame(a, b) ? a : b)

const compare = <T extends number | string>(op: string, a: T, b: T): boolean => {
  if (op === '=') return a === b
  if (op === '<>') return a !== b
  if (op === '<') return a < b
  if (op === '>') return a > b
  return op === '<=' ? a <= b : a >= b
}
