import type { CreditEntry } from '@pelmoria/contract'

/** The prepaid money of all accounts, in millionths of a dollar. A test may change it at any time. */
export const createCredits = () => ({
  balanceMicro: 5_000_000,
  entries: [] as { kind: CreditEntry['kind']; amountMicro: number; at: string; model: string | null }[],
  /** What the next calls are charged. */
  chargeMicro: 13_829,
  /** Whether an answer tells the charge. */
  tellsCharge: true,
})
