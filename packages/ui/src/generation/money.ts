/** What a call or a run costs: a thousandth of a dollar counts, and below a cent a tenth of that. */
export const usd = (amount: number): string => `$${amount.toFixed(amount > 0 && amount < 0.01 ? 4 : 3)}`

/** Prepaid credits, in whole cents. */
export const credits = (amount: number): string => `$${amount.toFixed(2)}`
