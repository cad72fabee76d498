/** What waits for the person, in a few words: a notice tells it wherever they are. */
export interface WaitNotice {
  approvalId: string
  tool: string
  sessionKey: string
  projectId: string | null
  /** Where it waits. */
  title: string
  /** What is asked. */
  body: string
}

/** The small displays that show the glance: one that only speaks, and two that draw. */
export const GLASS_TIERS = ['audio', 'mono', 'color'] as const
export type GlassTier = (typeof GLASS_TIERS)[number]

export interface GlassCard {
  /** The approval's id. */
  id: string
  sessionKey: string
  where: string
  what: string
  /** The card as a sentence to speak. */
  say: string
  actions: { id: string; label: string }[]
  askedAt: number
}

/** All that a small display shows at once. */
export interface GlassState {
  v: 1
  status: { line: string; working: number; waiting: number }
  /** What has waited longest comes first. */
  cards: GlassCard[]
}
