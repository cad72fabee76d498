/** The ways to file: by the simple expense rate, the standard rate, half of it (books owed but not kept), or books. */
export type TaxMethod = 'simple' | 'standard' | 'standard-half' | 'books'

/** The year of a retirement, the year after it, or any other. */
export type TaxYearKind = 'retire' | 'second' | 'steady'

export interface TaxOptionLine {
  key: string
  label: string
  amount: number
  note?: string
}

/** One way to file one year. Each amount is rounded to whole won on its own, so sums may differ by one. */
export interface TaxOption {
  year: number
  kind: TaxYearKind
  method: TaxMethod
  label: string
  revenue: number
  wage: number
  lines: TaxOptionLine[]
  /** Income tax and local income tax. */
  tax: number
  withheld: number
  /** To pay in May; a refund is negative. */
  due: number
  insurance: number
  /** What is left in hand for the year. */
  net: number
  assumptions: string[]
}

export interface TaxPlanYear {
  year: number
  kind: TaxYearKind
  /** The largest `net` first. */
  options: TaxOption[]
}

export interface TaxCurvePoint {
  /** The contract amount. */
  monthly: number
  /** What the best way to file leaves in a month. */
  net: number
  method: TaxMethod
}

export interface TaxCurveResult {
  points: TaxCurvePoint[]
  /** The yearly revenue from which double-entry books are compulsory; 0 for a professional industry. */
  booksThreshold: number
}
