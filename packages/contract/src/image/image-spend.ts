export interface ImageSettings {
  dailyCapUsd: number
  conversationCapUsd: number
  /** Settings for nodes that the person's other PCs send here. */
  remote: {
    accept: boolean
    /** The amount that these nodes may spend each day without approval. */
    autoUsd: number
  }
}

export interface SpendView {
  todayUsd: number
  conversationUsd: number
  dailyCapUsd: number
  conversationCapUsd: number
}

/** Prefix of the tool name on approval cards about image runs. Such cards stay open after the turn that asked. */
export const IMAGE_CARD_PREFIX = 'image:'

/** The limit that a run would exceed. */
export type SpendCap = 'day' | 'conversation'

export interface CreditEntry {
  kind: 'topup' | 'charge' | 'refund' | 'adjustment'
  usd: number
  at: string
  model: string | null
}

export interface CreditBalance {
  /** The cloud offers prepaid credits. */
  available: boolean
  signedIn: boolean
  balanceUsd: number | null
  marginPercent: number
  entries: CreditEntry[]
  error?: string
}
