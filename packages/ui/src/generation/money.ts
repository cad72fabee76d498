/** The price of a call or a run, in thousandths of a dollar, or below a cent in ten-thousandths. */
export const usd = (amount: number): string => `$${amount.toFixed(amount > 0 && amount < 0.01 ? 4 : 3)}`

/** Prepaid credits, in whole cents. */
export const credits = (amount: number): string => `$${amount.toFixed(2)}`
