/** The expense rates of one year, as fractions. */
export interface RateSet {
  simple: number
  simpleOver: number
  /** The revenue above which `simpleOver` applies. */
  overFrom: number
  standard: number
}

/** What the estimate needs to know of the person's work and household. Money is in whole won. */
export interface TaxProfile {
  /** Of all payers together. */
  monthlyContract: number
  /** The industry code. */
  industry: string
  /** Besides the person. */
  dependents?: number
  /** Aged 70 or more, the person included. */
  seniors?: number
  /** The person included. */
  disabled?: number
  woman?: boolean
  singleParent?: boolean
  /** Before the retirement from a salaried job. */
  annualSalary?: number
  retireDate?: string
  /** Paid out at the retirement. */
  leaveDays?: number
  /** Absent: the month after the retirement. */
  freelanceStartMonth?: number
  /** For a person without a retirement. */
  prevYearRevenue?: number
  /** The share of the revenue that kept books show as expenses. */
  booksExpenseRate?: number
  /** For a year. */
  booksFee?: number
  /** Replace those of the industry. */
  rates?: Partial<RateSet>
}
