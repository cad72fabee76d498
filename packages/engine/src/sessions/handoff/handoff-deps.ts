import type { HandoffLink } from '@pelmoria/contract'

export interface HandoffTuning {
  /** A conversation whose context has this many tokens is handed over. */
  thresholdTokens: number
  /** The delay between the announcement of a handoff and its start. The person can skip the handoff until then. */
  quietMs: number
}

export const HANDOFF_TUNING: HandoffTuning = { thresholdTokens: 300_000, quietMs: 2 * 60_000 }

/** What a conversation needs to continue in a new one. */
export interface HandoffDeps {
  /** Whether long conversations are handed over automatically. */
  auto(): boolean
  /** Whether threads of the conversation are at work. */
  threadsBusy(key: string): boolean
  /** Stores the new conversation with the note for its agent; null when the old one belongs to no project. */
  open(from: string, note: string): HandoffLink | null
  /** Shows the new conversation and starts its first turn. */
  begin(from: string, key: string): void
  /** The path of the script with which agents record a lesson; null while it is not installed. */
  recordScript(): string | null
  tuning: HandoffTuning
}
