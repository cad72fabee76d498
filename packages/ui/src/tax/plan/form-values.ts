// The profile as it is typed: amounts in units of 10,000 won, rates in percent.
import type { TaxProfile } from '@pelmoria/contract'
import { MAN, typedAmount } from '../amounts'

export type TextKey =
  | 'industry'
  | 'monthly'
  | 'salary'
  | 'retire'
  | 'leave'
  | 'start'
  | 'prev'
  | 'dependents'
  | 'seniors'
  | 'disabled'
  | 'simple'
  | 'standard'
export type FlagKey = 'woman' | 'singleParent'
export type TaxProfileForm = Record<TextKey, string> & Record<FlagKey, boolean>

const shown = (value: number | undefined, inUnit = (same: number) => same) =>
  value === undefined ? '' : String(inUnit(value))
const inMan = (won: number) => Math.round(won / MAN)
const inPercent = (fraction: number) => Math.round(fraction * 10_000) / 100

export const toForm = (stored: TaxProfile | null): TaxProfileForm => {
  const profile: Partial<TaxProfile> = stored ?? {}
  return {
    industry: profile.industry ?? '',
    monthly: shown(profile.monthlyContract, inMan),
    salary: shown(profile.annualSalary || undefined, inMan),
    retire: profile.retireDate ?? '',
    leave: shown(profile.leaveDays),
    start: shown(profile.freelanceStartMonth),
    prev: shown(profile.prevYearRevenue, inMan),
    dependents: shown(profile.dependents || undefined),
    seniors: shown(profile.seniors || undefined),
    disabled: shown(profile.disabled || undefined),
    woman: profile.woman ?? false,
    singleParent: profile.singleParent ?? false,
    simple: shown(profile.rates?.simple, inPercent),
    standard: shown(profile.rates?.standard, inPercent),
  }
}

const toWon = (text: string) => Math.round(typedAmount(text) * MAN)
const toFraction = (text: string) => Math.round(Number(text) * 10_000) / 1_000_000

/** The profile's field, or no field if nothing is typed. Invalid numbers are passed on, and the engine refuses them. */
const field = <Key extends string, Value>(key: Key, text: string, read: (text: string) => Value) =>
  (text.trim() === '' ? {} : { [key]: read(text.trim()) }) as { [K in Key]?: Value }

export const fromForm = (form: TaxProfileForm): TaxProfile => {
  const rates = {
    ...field('simple', form.simple, toFraction),
    ...field('standard', form.standard, toFraction),
  }
  return {
    monthlyContract: toWon(form.monthly),
    industry: form.industry.trim(),
    ...field('annualSalary', form.salary, toWon),
    ...field('retireDate', form.retire, String),
    ...field('leaveDays', form.leave, Number),
    ...field('freelanceStartMonth', form.start, Number),
    ...field('prevYearRevenue', form.prev, toWon),
    ...field('dependents', form.dependents, Number),
    ...field('seniors', form.seniors, Number),
    ...field('disabled', form.disabled, Number),
    ...(form.woman && { woman: true }),
    ...(form.singleParent && { singleParent: true }),
    ...(Object.keys(rates).length > 0 && { rates }),
  }
}
