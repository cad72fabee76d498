/** The groups into which the tax law sorts industries for its revenue thresholds. */
export type IndustryGroup = '가' | '나' | '다'

/** An industry with its published expense rates, as fractions. */
export interface Industry {
  /** Six digits. */
  code: string
  name: string
  section: string
  /** What the code includes; may be "". */
  detail: string
  /** Determines from which revenue on double-entry books are required. */
  booksGroup: IndustryGroup
  /** Determines up to which revenue of the previous year the simple rate may be used. */
  ratesGroup: IndustryGroup
  /** Must keep double-entry books at any revenue, and may not use the simple rate. */
  professional: boolean
  simple: number
  /** The simple expense rate for revenue above 40,000,000 won, if there is a separate one. */
  simpleOver: number | null
  standard: number
}

export interface IndustrySearch {
  items: Industry[]
  /** The published table is missing, so only the built-in codes were searched. */
  partial?: true
  /** With `partial`: the path where the published table should be. */
  file?: string
  /** Why the file at that path cannot be used. */
  problem?: string
}
