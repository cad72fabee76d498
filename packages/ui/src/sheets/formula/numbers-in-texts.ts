// Reads numbers and dates from texts.

const DECIMAL = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i
const PLAIN_NUMBER = /^(?!0\d)-?(?=\.?\d)(?:[1-9]\d{0,2}(?:,\d{3})+|\d*)(?:\.\d+)?$/
const MONEY = /^(-?)[₩$]\s?(?=[-\d])/
/** The plus sign of an amount such as +0.5% or +1,200, but not of a telephone number. */
const PLUS = /^\+(?=\d.*[%원,.]|[₩$])/
const PERCENT = /%$/
const WON = /원$/
const DATE = /^(?=.{8})(\d{4})([-./]?) ?(0?[1-9]|1[0-2])\2 ?(\d{1,2})\.?$/
const KOREAN_DATE = /^(\d{4})년 ?(\d{1,2})월 ?(\d{1,2})일$/

const DAY_ZERO = Date.UTC(1899, 11, 30)
const DAY_MS = 86_400_000

/** Rounds to 15 significant digits, like other programs: 0.1+0.2 is then 0.3. */
export const to15Digits = (number: number): number =>
  Number.isInteger(number) ? number : Number(number.toPrecision(15))

const readDecimal = (text: string): number | undefined =>
  DECIMAL.test(text) && Number.isFinite(Number(text)) ? Number(text) : undefined

/**
 * A number without any unit. Undefined for codes such as 007, for lists such as 1,3,5, and for integers that would lose
 * digits.
 */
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

/** Parses a number as programs and websites display it: ₩1,200, 1,200원 or 12.5%. */
export const parseShownNumber = (text: string): number | undefined => {
  const shown = text.trim().replace(PLUS, '').replace(/^−/, '-')
  const number = plainNumber(shown.replace(MONEY, '$1').replace(WON, '').replace(PERCENT, ''))
  return number !== undefined && PERCENT.test(shown) ? to15Digits(number / 100) : number
}

/** Converts a day number to a text such as 2026-03-02. Undefined far outside the calendar. */
export const dayText = (number: number): string | undefined => {
  const date = new Date(DAY_ZERO + Math.floor(number) * DAY_MS)
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString().slice(0, 10)
}

/** The day number of a date such as 2026-12-24, 2026. 12. 24., 2026년 12월 24일 or 20261224. */
export const dayNumber = (text: string): number | undefined => {
  const [, year, , month, day] = DATE.exec(text.replace(KOREAN_DATE, '$1-$2-$3'))?.map(Number) ?? []
  if (year === undefined || month === undefined || day === undefined) return undefined
  const time = Date.UTC(year, month - 1, day)
  return new Date(time).getUTCDate() === day ? (time - DAY_ZERO) / DAY_MS : undefined
}

const CACHE_LIMIT = 5000
/** NaN for a text that is not a number. */
const numbersByText = new Map<string, number>()

/**
 * The number that a formula reads from a text. As in other programs, "₩1,200" is a number and "1,200원" is not. Cached,
 * since each COUNTIF may read a whole column.
 */
export const spelledNumber = (text: string): number | undefined => {
  if (!/^\s*[-+.₩$\d][^원]*$/.test(text)) return undefined
  let number = numbersByText.get(text)
  if (number === undefined) {
    const trimmed = text.trim()
    number = readDecimal(trimmed) ?? parseShownNumber(trimmed) ?? dayNumber(trimmed) ?? Number.NaN
    if (numbersByText.size > CACHE_LIMIT) numbersByText.clear()
    numbersByText.set(text, number)
  }
  return Number.isNaN(number) ? undefined : number
}
