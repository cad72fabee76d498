/** The groups into which the tax law sorts industries for its revenue thresholds. */
export type IndustryGroup = '가' | '나' | '다'

/** A line of business with its published expense rates, as fractions. */
export interface Industry {
  /** Six digits. */
  code: string
  name: string
  section: string
  /** What the code covers; may be empty. */
  detail: string
  /** Picks the revenue from which double-entry books are compulsory. */
  booksGroup: IndustryGroup
  /** Picks the previous year's revenue below which the simple rate may be used. */
  ratesGroup: IndustryGroup
  /** Owes double-entry books at any revenue, and may not use the simple rate. */
  professional: boolean
  simple: number
  /** The simple rate for the revenue above 40,000,000 won, where there is one. */
  simpleOver: number | null
  standard: number
}

export interface IndustrySearch {
  items: Industry[]
  /** Only the built-in codes were searched. */
  partial?: true
  /** With `partial`: where the published table belongs. */
  file?: string
  /** Why the file that lies there is not used. */
  problem?: string
}
