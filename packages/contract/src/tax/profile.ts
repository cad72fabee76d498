/** One year's expense rates, as fractions. */
export interface RateSet {
  simple: number
  simpleOver: number
  /** The revenue above which `simpleOver` applies. */
  overFrom: number
  standard: number
}

/**
 * The person's work and household, for the estimate. "Retirement" means that they left a job to work as a freelancer.
 * Money is in whole won.
 */
export interface TaxProfile {
  /** The sum of all clients' contracts. */
  monthlyContract: number
  /** The industry's code. */
  industry: string
  /** Number of dependents, without the person. */
  dependents?: number
  /** Number of people aged 70 or older, including the person. */
  seniors?: number
  /** Number of disabled people, including the person. */
  disabled?: number
  woman?: boolean
  singleParent?: boolean
  /** Salary of the job before the retirement. */
  annualSalary?: number
  retireDate?: string
  /** Unused leave days, paid out at the retirement. */
  leaveDays?: number
  /** By default the month after the retirement. */
  freelanceStartMonth?: number
  /** The previous year's revenue. After a retirement it is computed from the contract instead. */
  prevYearRevenue?: number
  /** Expenses as a fraction of the revenue, according to the person's books. */
  booksExpenseRate?: number
  /** Per year. */
  booksFee?: number
  /** Override the industry's rates. */
  rates?: Partial<RateSet>
}
