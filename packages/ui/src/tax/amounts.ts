/** Korean counts money in units of 10,000 won. */
export const MAN = 10_000

export const grouped = (number: number): string => number.toLocaleString('ko-KR')

/** 5,000원, and from 10,000 won on 1,235만 원. */
export const man = (won: number): string =>
  Math.abs(won) < MAN ? `${grouped(Math.round(won))}원` : `${grouped(Math.round(won / MAN))}만 원`

export const pct = (fraction: number): string => `${Number((fraction * 100).toFixed(1))}%`

/** Commas and blanks are ignored. With nothing else it is no number, which the engine refuses. */
export const typedAmount = (text: string): number => {
  const digits = text.replace(/[,\s]/g, '')
  return digits === '' ? Number.NaN : Number(digits)
}

/** The 3.3 % that a payer takes at source. */
export const usualWithheld = (gross: number): number => Math.floor((gross * 33) / 1000)
