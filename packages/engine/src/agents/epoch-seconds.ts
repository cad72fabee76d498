/** Converts seconds since the epoch to milliseconds. */
export const secondsToMs = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value * 1000 : null
