import type { ModelFetch } from './model-adapter'

/** Sends one model call through the person's credits. */
export interface CreditMeter {
  fetch: ModelFetch
  /** What the call has cost so far. */
  chargedUsd(): number
}
