/** What the tax reminders read of the person's tax profile. */
export interface TaxProfile {
  prevYearRevenue?: number | null
  retireDate?: string | null
  annualSalary?: number | null
}

/** What they read of one year of the tax ledger. Amounts are in won. */
export interface TaxState {
  profile: TaxProfile | null
  payments: readonly { kind: string; amount: number }[]
  summary: {
    revenue: number
    withheld: number
    expectedRevenue: number
    booksThreshold: number
    /** The ways to file, the best first. */
    expected: {
      options: readonly { tax: number; lines: readonly { key: string; amount: number }[] }[]
    } | null
  }
}
