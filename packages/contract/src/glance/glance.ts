/** A short notice about an approval that waits for the person. */
export interface WaitNotice {
  approvalId: string
  tool: string
  sessionKey: string
  projectId: string | null
  /** The title of the conversation in which the approval waits. */
  title: string
  /** What the approval asks. */
  body: string
}

/** Kinds of small displays: one that only speaks, and two that draw. */
export const GLASS_TIERS = ['audio', 'mono', 'color'] as const
export type GlassTier = (typeof GLASS_TIERS)[number]

export interface GlassCard {
  /** The approval's id. */
  id: string
  sessionKey: string
  where: string
  what: string
  /** The card as a sentence for speech output. */
  say: string
  actions: { id: string; label: string }[]
  askedAt: number
}

/** All that a small display shows at once. */
export interface GlassState {
  v: 1
  status: { line: string; working: number; waiting: number }
  /** The longest waiting first. */
  cards: GlassCard[]
}
