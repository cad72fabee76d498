/**
 * How to file: with the simple expense rate, the standard rate, half the standard rate (when books are required but
 * missing), or with books.
 */
export type TaxMethod = 'simple' | 'standard' | 'standard-half' | 'books'

/** The year in which the person left their job ("retirement"), the year after it, or any other year. */
export type TaxYearKind = 'retire' | 'second' | 'steady'

export interface TaxOptionLine {
  key: string
  label: string
  amount: number
  note?: string
}

/** The estimate for one year and one way to file. Each amount is rounded to whole won, so sums may differ by one. */
export interface TaxOption {
  year: number
  kind: TaxYearKind
  method: TaxMethod
  label: string
  revenue: number
  wage: number
  lines: TaxOptionLine[]
  /** Income tax plus local income tax. */
  tax: number
  withheld: number
  /** To pay in May; negative for a refund. */
  due: number
  insurance: number
  /** The year's income after tax, insurance and the bookkeeping fee. */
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
  /** The monthly contract amount. */
  monthly: number
  /** What remains per month with the best way to file. */
  net: number
  method: TaxMethod
}

export interface TaxCurveResult {
  points: TaxCurvePoint[]
  /** Double-entry books are required from this yearly revenue on; 0 for professional industries. */
  booksThreshold: number
}
