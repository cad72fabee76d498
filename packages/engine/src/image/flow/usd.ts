/**
 * Rounds to millionths of a dollar, the precision of booked and shown amounts. `toPrecision` removes floating-point
 * errors, so that decimal halves round up.
 */
export const roundUsd = (usd: number): number => Math.round(Number((usd * 1e6).toPrecision(12))) / 1e6
