// Checks for every value that the ledger stores or the estimate uses.
import {
  fields,
  PAYMENT_KINDS,
  type TaxIncomeFields,
  type TaxPayment,
  type TaxProfile,
} from '@pelmoria/contract'
import type { Industries } from '../industries/industry-table'
import { TAX_STORE_COPY as COPY } from '../texts'

/**
 * Far below the largest exact integer of a number, so thousands of such amounts can be summed
 * without loss.
 */
const MAX_WON = 1_000_000_000_000
export const TEXT_MAX = 200

/**
 * Returns the accepted value with its type, or throws the refusal as an error.
 */
type Check<Value> = (value: unknown) => Value

const numberCheck =
  (passes: (value: number) => boolean, refusal: string): Check<number> =>
  (value) => {
    // The type comes first, so a numeric text like "5" is refused and not converted. NaN fails the
    // range comparisons of the checks below.
    if (typeof value !== 'number' || !passes(value)) throw new Error(refusal)
    return value
  }

const integerCheck = (least: number, most: number, refusal: string) =>
  numberCheck((value) => Number.isInteger(value) && value >= least && value <= most, refusal)

const amount = integerCheck(0, MAX_WON, COPY.badAmount)
const count = integerCheck(0, 20, COPY.badCount)
const month = integerCheck(1, 12, COPY.badMonth)
/**
 * Half days are allowed, so this is not an integer check.
 */
const days = numberCheck((value) => value >= 0 && value <= 400, COPY.badAmount)
/**
 * A rate is a share and not a percentage: 0.641 passes, 64.1 is refused, and so is exactly 1.
 */
const rate = numberCheck((value) => value >= 0 && value < 1, COPY.badRate)
export const checkYear = integerCheck(1900, 2200, COPY.badYear)

const flag: Check<boolean> = (value) => {
  if (typeof value !== 'boolean') throw new Error(COPY.badFlag)
  return value
}

/** Accepts only a real day as YYYY-MM-DD. */
const date: Check<string> = (value) => {
  // An impossible day gives either an invalid date, whose `toJSON` is null, or one that rolled
  // over, as 2025-02-30 into March. Neither starts with the given text. Both the parsing and
  // `toJSON` use UTC, so the time zone can't shift the day.
  if (
    typeof value !== 'string' ||
    !/^\d{4}-\d\d-\d\d$/.test(value) ||
    !new Date(value).toJSON()?.startsWith(value)
  ) {
    throw new Error(COPY.badDate)
  }
  return value
}

/**
 * Expects a day that `date` has accepted, since it just reads the first four characters.
 */
export const yearOf = (day: string): number => Number(day.slice(0, 4))

/** The year must be one that can be shown, or the line could never be listed or removed. */
const lineDate: Check<string> = (value) => {
  const day = date(value)
  checkYear(yearOf(day))
  return day
}

/** An absent value counts as an empty text. */
const text = (value: unknown = ''): string => {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced
  const cleaned = typeof value === 'string' ? value.replace(/[\x00-\x1f\x7f]/g, ' ').trim() : undefined
  // Null doesn't trigger the default, so it is refused like any other value that is not a text.
  // The length counts after trimming.
  if (cleaned === undefined || cleaned.length > TEXT_MAX) throw new Error(COPY.badText)
  return cleaned
}

export const requiredText: Check<string> = (value) => {
  // Control characters are already blanks here, so a text made only of them counts as empty.
  const cleaned = text(value)
  if (cleaned === '') throw new Error(COPY.badText)
  return cleaned
}

/** Checks the given fields in the order of `checks`. A null counts as given. */
const optional = <Checks extends Record<string, Check<unknown>>>(value: unknown, checks: Checks) => {
  const given = fields(value)
  // Goes through the known names and not through the given ones, which drops unknown fields
  // without an error.
  const entries = Object.entries(checks).filter(([key]) => given[key] !== undefined)
  return Object.fromEntries(entries.map(([key, check]) => [key, check(given[key])])) as {
    [Key in keyof Checks]?: ReturnType<Checks[Key]>
  }
}

const household = (value: unknown) => {
  const people = optional(value, {
    dependents: count,
    seniors: count,
    disabled: count,
    woman: flag,
    singleParent: flag,
  })
  const { dependents = 0, seniors = 0, disabled = 0, singleParent } = people
  // The person counts too, so two dependents allow up to three seniors. The two numbers are
  // compared separately, not added, because one person can be both.
  if (Math.max(seniors, disabled) > 1 + dependents) throw new Error(COPY.badExtra)
  // An absent number of dependents counts as 0 and refuses a single parent as well.
  if (singleParent && dependents === 0) throw new Error(COPY.badSingleParent)
  return people
}

export const checkProfile = (value: unknown, industries: Industries): TaxProfile => {
  // The order decides which refusal is seen when several fields are wrong: industry, monthly
  // contract, household, then the others as listed.
  const { industry, monthlyContract } = fields(value)
  // The code must match a row exactly, so the answer depends on the table that is passed in.
  if (typeof industry !== 'string' || !industries.industry(industry)) throw new Error(COPY.badIndustry)
  return {
    monthlyContract: amount(monthlyContract),
    industry,
    ...household(value),
    ...optional(value, {
      annualSalary: amount,
      retireDate: date,
      leaveDays: days,
      freelanceStartMonth: month,
      prevYearRevenue: amount,
      booksExpenseRate: rate,
      booksFee: amount,
      // The inner check drops unknown rates in the same way. `overFrom` is an amount in won, not a
      // share.
      rates: (rates) => optional(rates, { simple: rate, simpleOver: rate, standard: rate, overFrom: amount }),
    }),
  }
}

export const checkIncomeLine = (value: unknown): TaxIncomeFields => {
  const given = fields(value)
  // Properties are evaluated from top to bottom, so a wrong date is reported before a wrong payer.
  const line = {
    date: lineDate(given.date),
    payer: requiredText(given.payer),
    gross: amount(given.gross),
    withheld: amount(given.withheld),
    memo: text(given.memo),
  }
  // Needs both amounts checked first. Equal amounts are allowed.
  if (line.withheld > line.gross) throw new Error(COPY.badWithheld)
  return line
}

export const checkPayment = (value: unknown): Omit<TaxPayment, 'id'> => {
  const given = fields(value)
  // Returns the known constant itself, which gives the result its narrow type without a cast.
  const kind = PAYMENT_KINDS.find((known) => known === given.kind)
  if (!kind) throw new Error(COPY.badKind)
  return { date: lineDate(given.date), kind, amount: amount(given.amount), memo: text(given.memo) }
}
