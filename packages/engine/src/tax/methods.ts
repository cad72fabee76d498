/*
 * Maps the tax calls to the planner. Calls that change the ledger go through `stateAfter`, which
 * applies the change and answers with the recomputed state of the requested year, so the caller
 * needs no second call to refresh. The planner comes from an async getter that is awaited within
 * each call.
 */
import { type TaxMethods, text } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { TaxStore } from './ledger/tax-store'
import type { TaxPlanner } from './planner'

/**
 * A longer search text is cut to this length, not refused.
 */
const QUERY_MAX = 50

export const taxMethods = (planner: () => Promise<TaxPlanner>): Handlers<TaxMethods> => {
  const stateAfter = async (year: unknown, change?: (store: TaxStore) => unknown) =>
    (await planner()).stateAfter(year, change)
  return {
    'tax.state': ({ year }) => stateAfter(year),
    'tax.setProfile': ({ profile, year }) => stateAfter(year, (store) => store.setProfile(profile)),
    'tax.saveIncome': ({ income, year }) => stateAfter(year, (store) => store.saveIncome(income)),
    'tax.confirmIncome': ({ id, year }) => stateAfter(year, (store) => store.confirmIncome(id)),
    'tax.removeIncome': ({ id, year }) => stateAfter(year, (store) => store.removeIncome(id)),
    'tax.restoreAiIncome': ({ income, year }) =>
      stateAfter(year, (store) => {
        // Source 'ai' keeps the line's origin but stores it unconfirmed under a new id, so a
        // confirmed line needs the second step. An income that still carries an `id` is refused.
        const id = store.saveIncome(income, 'ai')
        if (income.confirmed) store.confirmIncome(id)
      }),
    'tax.savePayment': ({ payment, year }) => stateAfter(year, (store) => store.savePayment(payment)),
    'tax.removePayment': ({ id, year }) => stateAfter(year, (store) => store.removePayment(id)),
    'tax.plan': async ({ profile }) => ({ years: (await planner()).plan(profile) }),
    'tax.industries': async ({ query }) =>
      (await planner()).industries.search(text(query)?.slice(0, QUERY_MAX) ?? ''),
    'tax.curve': async ({ profile, ...range }) => (await planner()).curve(profile, range),
  }
}
