import { type Fields, isRecord } from '@pelmoria/contract'

/** Whether the value is an object with exactly these keys, in any order. */
export const isExactRecord = (value: unknown, keys: readonly string[]): value is Fields =>
  isRecord(value) &&
  Object.keys(value).length === keys.length &&
  keys.every((key) => Object.hasOwn(value, key))
