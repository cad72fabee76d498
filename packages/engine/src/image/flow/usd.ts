/** To whole millionths of a dollar, as amounts are booked and shown. A half rounds up as its decimal form says. */
export const roundUsd = (usd: number): number => Math.round(Number((usd * 1e6).toPrecision(12))) / 1e6
