/** Rounds to a channel value from 0 to 255. */
export const clamp = (value: number): number => (value <= 0 ? 0 : value >= 255 ? 255 : Math.round(value))

export const clamp01 = (value: number): number => (value <= 0 ? 0 : Math.min(1, value))
