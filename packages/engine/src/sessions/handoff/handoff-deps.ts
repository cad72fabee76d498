import type { HandoffLink } from '@pelmoria/contract'

export interface HandoffTuning {
  /** A conversation with so much to read at every answer is handed over. */
  thresholdTokens: number
  /** How long the person has to say no. */
  quietMs: number
}

export const HANDOFF_TUNING: HandoffTuning = { thresholdTokens: 300_000, quietMs: 2 * 60_000 }

/** What a conversation needs to go on in a new one. */
export interface HandoffDeps {
  /** Whether long conversations hand themselves over. */
  auto(): boolean
  /** Whether agents are at work that report to the conversation. */
  threadsBusy(key: string): boolean
  /** Stores the new conversation with the note for its agent; null when there is no place for it. */
  open(from: string, note: string): HandoffLink | null
  /** Shows the new conversation and has its agent begin. */
  begin(from: string, key: string): void
  /** The script with which agents record a lesson, while they have it. */
  recordScript(): string | null
  tuning: HandoffTuning
}
