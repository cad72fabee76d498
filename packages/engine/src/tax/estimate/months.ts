// The months in which a profile has business income.
import type { TaxProfile } from '@pelmoria/contract'

interface Retirement {
  year: number
  month: number
}

const upTo = (from: number, to: number): number[] =>
  Array.from({ length: Math.max(to - from + 1, 0) }, (_, index) => from + index)

/** The months from `from` to `to`, inclusive, as YYYY-MM. */
export const monthsOf = (year: number, from: number, to: number): string[] =>
  upTo(from, to).map((month) => `${year}-${String(month).padStart(2, '0')}`)

export const parseRetire = (text = ''): Retirement | undefined => {
  const match = /^(\d{4})-(0[1-9]|1[0-2])-\d{2}$/.exec(text)
  return match ? { year: Number(match[1]), month: Number(match[2]) } : undefined
}

/** The retirement of the profile. Ignored when there is no salary. */
export const retireOf = ({ annualSalary, retireDate }: TaxProfile): Retirement | undefined =>
  annualSalary ? parseRetire(retireDate) : undefined

/** The first month with business income. 13 after a retirement in December. */
const firstMonth = (profile: TaxProfile, { month }: Retirement) => profile.freelanceStartMonth ?? month + 1

/** The months of the retirement year with business income, as YYYY-MM. */
export const freelanceMonths = (profile: TaxProfile, retirement: Retirement): string[] =>
  monthsOf(retirement.year, firstMonth(profile, retirement), 12)

/**
 * The numbers of the year's months with business income. There are none in the years before a retirement from a
 * salaried job.
 */
export const freelanceMonthsIn = (profile: TaxProfile, year: number): number[] => {
  const retirement = retireOf(profile)
  if (!retirement || year > retirement.year) return upTo(1, 12)
  return year === retirement.year ? upTo(firstMonth(profile, retirement), 12) : []
}
