export interface ImageSettings {
  dailyCapUsd: number
  conversationCapUsd: number
  /** Nodes that the person's other PCs send here. */
  remote: {
    accept: boolean
    /** What may be spent on them each day without a question. */
    autoUsd: number
  }
}

export interface SpendView {
  todayUsd: number
  conversationUsd: number
  dailyCapUsd: number
  conversationCapUsd: number
}

/** The tools of the cards that ask about runs begin so. They outlive the turn in which they were asked. */
export const IMAGE_CARD_PREFIX = 'image:'

/** Which limit a run would pass. */
export type SpendCap = 'day' | 'conversation'

export interface CreditEntry {
  kind: 'topup' | 'charge' | 'refund' | 'adjustment'
  usd: number
  at: string
  model: string | null
}

export interface CreditBalance {
  /** Credits are offered to this PC. */
  available: boolean
  signedIn: boolean
  balanceUsd: number | null
  marginPercent: number
  entries: CreditEntry[]
  error?: string
}
