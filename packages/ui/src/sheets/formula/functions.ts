// The functions whose arguments are all evaluated first. IF, IFERROR and VLOOKUP are in evaluate.ts.

import { to15Digits } from './numbers-in-texts'
import { criterion } from './operators'
import { type CellValue, first, isError, joined, type Operand, toBool, toNum, toStr } from './values'

type Func = (args: Operand[]) => CellValue

/**
 * Added before rounding, or subtracted before rounding up. 2.675 is stored as 2.67499…, but the person expects 2.68.
 */
const NUDGE = 1e-9

const allValues = (args: Operand[]): CellValue[] => ([] as CellValue[]).concat(...args)

const isEmpty = (value: CellValue) => value === null || value === ''

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** From a range only the numbers count, while a single value is converted to a number. */
const ofNumbers =
  (result: (numbers: number[]) => CellValue): Func =>
  (args) => {
    const numbers: number[] = []
    for (const arg of args) {
      for (const value of Array.isArray(arg) ? arg : [toNum(arg)]) {
        if (typeof value === 'number') numbers.push(value)
        else if (isError(value)) return value
      }
    }
    return result(numbers)
  }

const extreme = (pick: (a: number, b: number) => number) =>
  ofNumbers((numbers) => numbers.reduce((a, b) => pick(a, b), numbers[0] ?? 0))

const counting =
  (counts: (value: CellValue) => boolean): Func =>
  (args) =>
    allValues(args).filter(counts).length

const sumIf: Func = ([range = null, wanted, summed = range]) => {
  const matches = criterion(first(wanted))
  const amounts = allValues([summed])
  return allValues([range]).reduce<number>((total, value, at) => {
    const amount = amounts[at]
    return typeof amount === 'number' && matches(value) ? total + amount : total
  }, 0)
}

/** AND stops at the first FALSE, OR at the first TRUE. */
const endingAt =
  (decisive: boolean): Func =>
  (args) => {
    for (const member of allValues(args)) {
      const value = toBool(member)
      if (isError(value) || value === decisive) return value
    }
    return !decisive
  }

const not: Func = ([arg]) => {
  const value = toBool(first(arg))
  return isError(value) ? value : !value
}

const abs: Func = ([arg]) => {
  const number = toNum(first(arg))
  return isError(number) ? number : Math.abs(number)
}

/** The largest exponent of ten that a number can have. */
const MAX_POWER = 308

const round =
  (toWhole: (scaled: number) => number): Func =>
  (args) => {
    const number = toNum(first(args[0]))
    const digits = toNum(first(args[1]))
    if (isError(number)) return number
    if (isError(digits)) return digits
    // Divides by a positive power of ten, since negative ones are not exact.
    const scale = 10 ** Math.min(Math.abs(Math.trunc(digits)), MAX_POWER)
    const size = Math.abs(number)
    const scaled = digits < 0 ? size / scale : size * scale
    if (scaled === Number.POSITIVE_INFINITY) return number // so many decimal places that rounding changes nothing
    const whole = toWhole(to15Digits(scaled))
    return Math.sign(number) * (digits < 0 ? whole * scale : whole / scale)
  }

const ofText =
  (result: (text: string, rest: Operand[]) => CellValue): Func =>
  ([arg, ...rest]) => {
    const text = toStr(first(arg))
    return isError(text) ? text : result(text, rest)
  }

/** Makes LEFT or RIGHT; `cut` takes the characters from one end. */
const textEnd = (cut: (chars: string[], count: number) => string[]) =>
  ofText((text, [arg = 1]) => {
    const count = toNum(first(arg))
    if (isError(count)) return count
    return count >= 1 ? cut([...text], Math.trunc(count)).join('') : ''
  })

const mid = ofText((text, args) => {
  const start = toNum(first(args[0]))
  const length = toNum(first(args[1]))
  if (isError(start)) return start
  if (isError(length)) return length
  if (start < 1 || length < 0) return { error: '#VALUE!' }
  return [...text].slice(start - 1, start - 1 + length).join('')
})

const concat: Func = (args) => joined(allValues(args))

export const FUNCS = new Map(
  Object.entries<Func>({
    SUM: ofNumbers(sum),
    AVERAGE: ofNumbers((numbers) =>
      numbers.length > 0 ? sum(numbers) / numbers.length : { error: '#DIV/0!' },
    ),
    MIN: extreme(Math.min),
    MAX: extreme(Math.max),
    COUNT: counting((value) => typeof value === 'number'),
    COUNTA: counting((value) => !isEmpty(value)),
    COUNTBLANK: counting(isEmpty),
    COUNTIF: ([range = null, wanted]) => counting(criterion(first(wanted)))([range]),
    SUMIF: sumIf,
    AND: endingAt(false),
    OR: endingAt(true),
    NOT: not,
    ROUND: round((scaled) => Math.round(scaled + NUDGE)),
    ROUNDUP: round((scaled) => Math.ceil(scaled - NUDGE)),
    ROUNDDOWN: round((scaled) => Math.floor(scaled + NUDGE)),
    ABS: abs,
    LEN: ofText((text) => [...text].length),
    UPPER: ofText((text) => text.toUpperCase()),
    LOWER: ofText((text) => text.toLowerCase()),
    TRIM: ofText((text) => text.trim().replace(/\s+/g, ' ')),
    LEFT: textEnd((chars, count) => chars.slice(0, count)),
    RIGHT: textEnd((chars, count) => chars.slice(-count)),
    MID: mid,
    CONCAT: concat,
    CONCATENATE: concat,
  }),
)
