/*
 * Checks which values the ledger accepts and which message refuses each of the others. The refusal
 * tests change a valid `PROFILE` or `LINE` in a few fields, so the message comes from the change.
 * Where a case breaks two rules, it also pins which one is checked first.
 */
import { expect, test } from 'vitest'
import { BUILT_IN_ROWS } from '../industries/built-in-rows'
import { IndustryTable } from '../industries/industry-table'
import { TAX_STORE_COPY as COPY } from '../texts'
import { checkIncomeLine, checkPayment, checkProfile } from './checks'

const table = new IndustryTable(BUILT_IN_ROWS)
const PROFILE = { monthlyContract: 3_000_000, industry: '940926' }
/**
 * Two limits that must pass: a leap day, and a withheld amount equal to the gross.
 */
const LINE = { date: '2024-02-29', payer: '달빛', gross: 1000, withheld: 1000 }

test('a profile keeps the known fields that are given', () => {
  // Three seniors are the most that two dependents and the person allow, and the fee is exactly
  // the largest amount.
  const kept = {
    ...PROFILE,
    dependents: 2,
    seniors: 3,
    singleParent: false,
    leaveDays: 12.5,
    booksFee: 10 ** 12,
  }
  // The strict comparison would notice a `woman` key that is left with undefined.
  const checked = checkProfile({ ...kept, woman: undefined, nickname: 'x', rates: null }, table)
  expect(checked).toStrictEqual({ ...kept, rates: {} })
})

// The industry is checked before the amount, and the household before the salary. Codes are not
// trimmed, so the trailing blank is refused. A rate must stay below 1, and NaN fails every
// comparison.
test.each<[object, keyof typeof COPY]>([
  [{ industry: '940926 ', monthlyContract: -1 }, 'badIndustry'],
  [{ monthlyContract: undefined }, 'badAmount'],
  [{ monthlyContract: 10 ** 12 + 1 }, 'badAmount'],
  [{ dependents: null }, 'badCount'],
  [{ woman: 1 }, 'badFlag'],
  [{ dependents: 2, disabled: 4 }, 'badExtra'],
  [{ seniors: 2, annualSalary: -1 }, 'badExtra'],
  [{ singleParent: true }, 'badSingleParent'],
  [{ retireDate: '2025-04-31' }, 'badDate'],
  [{ leaveDays: 401 }, 'badAmount'],
  [{ freelanceStartMonth: 6.5 }, 'badMonth'],
  [{ rates: { standard: 1 } }, 'badRate'],
  [{ booksExpenseRate: Number.NaN }, 'badRate'],
])('a profile with %j is refused: %s', (change, refusal) =>
  expect(() => checkProfile({ ...PROFILE, ...change }, table)).toThrow(COPY[refusal]),
)

test('the texts of a line are cleaned', () => {
  const payer = '가'.repeat(200)
  // The length is measured after trimming, so 200 letters with a blank and a line break around
  // them pass.
  expect(checkIncomeLine({ ...LINE, payer: ` ${payer}\n`, memo: 'a\tb\x7f' })).toEqual({
    ...LINE,
    payer,
    memo: 'a b',
  })
})

// Year 0226 has the right form and fails only the range of years. A null memo is not an absent
// one.
test.each<[object, keyof typeof COPY]>([
  [{ date: '2025-02-29' }, 'badDate'],
  [{ date: '2025-13-01' }, 'badDate'],
  [{ date: '2025-1-05' }, 'badDate'],
  [{ date: '0226-01-05' }, 'badYear'],
  [{ payer: ' \0' }, 'badText'],
  [{ payer: '가'.repeat(201) }, 'badText'],
  [{ memo: null }, 'badText'],
  [{ gross: 1000.5 }, 'badAmount'],
  [{ withheld: 1001 }, 'badWithheld'],
])('a line with %j is refused: %s', (change, refusal) =>
  expect(() => checkIncomeLine({ ...LINE, ...change })).toThrow(COPY[refusal]),
)

// The date and amount are absent too, yet the kind is what gets reported. Its case matters.
test("a payment's kind is checked first", () =>
  expect(() => checkPayment({ kind: 'Health' })).toThrow(COPY.badKind))
