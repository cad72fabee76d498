import { type Fields, isRecord } from '@pelmoria/contract'

/** An object with these keys and no others, in any order. */
export const isExactRecord = (value: unknown, keys: readonly string[]): value is Fields =>
  isRecord(value) &&
  Object.keys(value).length === keys.length &&
  keys.every((key) => Object.hasOwn(value, key))
