/** To whole millionths of a dollar, as amounts are booked and shown. */
export const roundUsd = (usd: number): number => Math.round(usd * 1e6) / 1e6
