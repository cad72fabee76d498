import { expect, test } from 'vitest'
import { fromForm, type TaxProfileForm, toForm } from './form-values'

test('a stored profile comes back from the form, in its units and with its fields only', () => {
  const same = {
    industry: '940926',
    retireDate: '2026-06-30',
    leaveDays: 0,
    prevYearRevenue: 0,
    seniors: 1,
    woman: true,
  }
  const form = toForm({
    ...same,
    monthlyContract: 3_456_789,
    annualSalary: 0,
    booksFee: 1,
    rates: { simple: 0.12345, overFrom: 1 },
  })
  expect(form).toMatchObject({ monthly: '346', salary: '', simple: '12.35' })
  expect(fromForm(form)).toStrictEqual({ ...same, monthlyContract: 3_460_000, rates: { simple: 0.1235 } })
})

test.each<[Partial<TaxProfileForm>, object]>([
  [
    { monthly: ' 1,234', salary: '12.345', prev: ' ' },
    { monthlyContract: 12_340_000, annualSalary: 123_450 },
  ],
  [
    { monthly: ',', prev: ', ' },
    { monthlyContract: Number.NaN, prevYearRevenue: Number.NaN },
  ],
  [{ simple: '12.34567', standard: '1,5' }, { rates: { simple: 0.123457, standard: Number.NaN } }],
])('%j is sent as %j', (typed, sent) =>
  expect(fromForm({ ...toForm(null), monthly: '1', ...typed })).toStrictEqual({
    industry: '',
    monthlyContract: 10_000,
    ...sent,
  }),
)
