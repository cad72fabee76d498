import { randomUUID } from 'node:crypto'
import {
  type Fields,
  fields,
  finite,
  type TaxIncomeLine,
  type TaxPayment,
  type TaxProfile,
  type TaxState,
} from '@pelmoria/contract'
import type { Core, Db } from '../../core'
import { taxpayerOf } from '../estimate/plan'
import type { Industries } from '../industries/industry-table'
import { TAX_STORE_COPY as COPY } from '../texts'
import { checkIncomeLine, checkPayment, checkProfile, requiredText } from './checks'
import { summary } from './summary'

const PROFILE_KEY = 'tax.profile'
/**
 * The key of the revenues that the person entered, by year. The profile itself contains only one: that of the year
 * before it was saved.
 */
const STATED_KEY = 'tax.stated_revenue'

const IN_YEAR = "date BETWEEN @year || '-01-01' AND @year || '-12-31'"
const AS_ENTERED = 'ORDER BY date, created_at, rowid'

type IncomeRow = Omit<TaxIncomeLine, 'confirmed'> & { confirmed: number }
type InYear = { year: string }

const statements = (db: Db) => ({
  incomes: db.prepare<InYear, IncomeRow>(
    `SELECT id, date, payer, gross, withheld, memo, source, confirmed FROM tax_income WHERE ${IN_YEAR} ${AS_ENTERED}`,
  ),
  revenue: db
    .prepare<InYear, number>(`SELECT total(gross) FROM tax_income WHERE ${IN_YEAR} AND confirmed = 1`)
    .pluck(),
  addIncome: db.prepare(
    `INSERT INTO tax_income (id, date, payer, gross, withheld, memo, source, confirmed, created_at)
     VALUES (@id, @date, @payer, @gross, @withheld, @memo, @source, @confirmed, @now)`,
  ),
  editIncome: db.prepare(
    `UPDATE tax_income SET date = @date, payer = @payer, gross = @gross, withheld = @withheld, memo = @memo,
     confirmed = 1 WHERE id = @id`,
  ),
  confirmIncome: db.prepare('UPDATE tax_income SET confirmed = 1 WHERE id = @id'),
  removeIncome: db.prepare('DELETE FROM tax_income WHERE id = @id'),
  payments: db.prepare<InYear, TaxPayment>(
    `SELECT id, date, kind, amount, memo FROM tax_payment WHERE ${IN_YEAR} ${AS_ENTERED}`,
  ),
  addPayment: db.prepare(
    'INSERT INTO tax_payment (id, date, kind, amount, memo, created_at) VALUES (@id, @date, @kind, @amount, @memo, @now)',
  ),
  editPayment: db.prepare(
    'UPDATE tax_payment SET date = @date, kind = @kind, amount = @amount, memo = @memo WHERE id = @id',
  ),
  removePayment: db.prepare('DELETE FROM tax_payment WHERE id = @id'),
})

/** The person's tax profile, income and payments. Nothing is cached in memory. */
export class TaxStore {
  private readonly sql

  constructor(
    private readonly core: Pick<Core, 'db' | 'settings' | 'clock' | 'emit'>,
    private readonly industries: Industries,
  ) {
    this.sql = statements(core.db)
  }

  /** The profile for the current year. It has last year's revenue only once the person has entered it. */
  profile(): TaxProfile | null {
    const stored = this.core.settings.getJson(PROFILE_KEY)
    try {
      return this.withPrevYearRevenue(this.thisYear(), checkProfile(stored, this.industries))
    } catch {
      return null // An invalid profile stays stored: its industry may be valid again with another table.
    }
  }

  setProfile(value: unknown): void {
    const profile = checkProfile(value, this.industries)
    this.storeLastYearRevenue(profile.prevYearRevenue)
    this.core.settings.set(PROFILE_KEY, JSON.stringify(profile))
    this.core.emit({ type: 'tax.changed' })
  }

  incomes(year: number): TaxIncomeLine[] {
    return this.sql.incomes
      .all({ year: String(year) })
      .map((row) => ({ ...row, confirmed: row.confirmed === 1 }))
  }

  payments(year: number): TaxPayment[] {
    return this.sql.payments.all({ year: String(year) })
  }

  /**
   * Adds an income line, or with an `id` changes and confirms that line. An agent can only add lines, which the person
   * must confirm.
   */
  saveIncome(value: unknown, source: TaxIncomeLine['source'] = 'manual'): string {
    const { id } = fields(value)
    if (source === 'ai' && id !== undefined) throw new Error(COPY.aiNoEdit)
    const line = checkIncomeLine(value)
    if (id !== undefined) return this.write(this.sql.editIncome, id, line)
    return this.write(this.sql.addIncome, randomUUID(), {
      ...line,
      source,
      confirmed: source === 'manual' ? 1 : 0,
    })
  }

  confirmIncome(id: unknown): void {
    this.write(this.sql.confirmIncome, id)
  }

  removeIncome(id: unknown): void {
    this.write(this.sql.removeIncome, id)
  }

  savePayment(value: unknown): string {
    const { id } = fields(value)
    const payment = checkPayment(value)
    if (id !== undefined) return this.write(this.sql.editPayment, id, payment)
    return this.write(this.sql.addPayment, randomUUID(), payment)
  }

  removePayment(id: unknown): void {
    this.write(this.sql.removePayment, id)
  }

  state(year: number): TaxState {
    const profile = this.profile()
    const lines = { incomes: this.incomes(year), payments: this.payments(year) }
    const taxpayer = profile && taxpayerOf(this.withPrevYearRevenue(year, profile), this.industries)
    const recordedBefore = this.sql.revenue.get({ year: String(year - 1) }) ?? 0
    const now = new Date(this.core.clock.now())
    return { profile, year, ...lines, summary: summary({ year, taxpayer, ...lines, recordedBefore }, now) }
  }

  /** The revenue of the latest year for which the person entered one. */
  latestRevenue(): number | undefined {
    const revenues = this.revenueByYear()
    return revenues ? finite(Object.values(revenues).at(-1)) : this.profile()?.prevYearRevenue
  }

  private withPrevYearRevenue(year: number, profile: TaxProfile): TaxProfile {
    const revenues = this.revenueByYear()
    return revenues ? { ...profile, prevYearRevenue: finite(revenues[year - 1]) } : profile
  }

  private thisYear(): number {
    return new Date(this.core.clock.now()).getFullYear()
  }

  /** Undefined when the profile was stored before revenues were kept by year. */
  private revenueByYear(): Fields | undefined {
    const stored = this.core.settings.getJson(STATED_KEY)
    return stored === undefined ? undefined : fields(stored)
  }

  /**
   * Stores a changed revenue as last year's. The form also sends back an unchanged amount, which may be an earlier
   * year's.
   */
  private storeLastYearRevenue(revenue: number | undefined): void {
    const before = this.profile()?.prevYearRevenue
    if (revenue === before) return
    const lastYear = this.thisYear() - 1
    // A profile from before revenues were kept by year: its amount counts as that of the year before last.
    const revenues = { ...(this.revenueByYear() ?? { [lastYear - 1]: before }), [lastYear]: revenue }
    this.core.settings.set(STATED_KEY, JSON.stringify(revenues))
  }

  /** Runs a statement on one line and announces the change. */
  private write(
    statement: { run(values: object): { changes: number } },
    lineId: unknown,
    values = {},
  ): string {
    const id = requiredText(lineId)
    if (statement.run({ ...values, id, now: this.core.clock.now() }).changes === 0)
      throw new Error(COPY.noLine)
    this.core.emit({ type: 'tax.changed' })
    return id
  }
}
