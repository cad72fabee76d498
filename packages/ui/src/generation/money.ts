/** Formats the price of a call or a run: in dollars with three decimals, or four below a cent. */
export const usd = (amount: number): string => `$${amount.toFixed(amount > 0 && amount < 0.01 ? 4 : 3)}`

/** Formats prepaid credits in dollars and cents. */
export const credits = (amount: number): string => `$${amount.toFixed(2)}`
