import type { CreditEntry } from '@pelmoria/contract'

/** The shared credit balance of all accounts, in millionths of a dollar. Tests may change it at any time. */
export const createCredits = () => ({
  balanceMicro: 5_000_000,
  entries: [] as { kind: CreditEntry['kind']; amountMicro: number; at: string; model: string | null }[],
  /** The price of each following call. */
  chargeMicro: 13_829,
  /** Whether replies include the price. */
  tellsCharge: true,
})
