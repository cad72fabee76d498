import { fields } from '@pelmoria/contract'

export const isWholeNumber = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) >= 0

/** A record's keys, sorted and joined by blanks; empty for any other value. */
export const keysOf = (value: unknown): string => Object.keys(fields(value)).sort().join(' ')
