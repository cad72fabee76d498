import type { ModelFetch } from './model-adapter'

/** Sends one model call that the person's credits pay for. */
export interface CreditMeter {
  fetch: ModelFetch
  /** What the call has cost so far. */
  chargedUsd(): number
}
