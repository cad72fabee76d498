/** Korean amounts are counted in units of 10,000 won. */
export const MAN = 10_000

export const grouped = (number: number): string => number.toLocaleString('ko-KR')

/** Formats an amount as 5,000원, or from 10,000 won on as 1,235만 원. */
export const man = (won: number): string =>
  Math.abs(won) < MAN ? `${grouped(Math.round(won))}원` : `${grouped(Math.round(won / MAN))}만 원`

export const pct = (fraction: number): string => `${Number((fraction * 100).toFixed(1))}%`

/** Ignores commas and spaces. Returns NaN for anything that is not a number, which the engine refuses. */
export const typedAmount = (text: string): number => {
  const digits = text.replace(/[,\s]/g, '')
  return digits === '' ? Number.NaN : Number(digits)
}

/** The 3.3% tax that a payer withholds. */
export const usualWithheld = (gross: number): number => Math.floor((gross * 33) / 1000)
