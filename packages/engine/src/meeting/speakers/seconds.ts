/** Stored times have three decimals. */
export const roundToMs = (seconds: number): number => Math.round(seconds * 1000) / 1000

export const lengthOf = ({ start, end }: { start: number; end: number }): number => end - start
