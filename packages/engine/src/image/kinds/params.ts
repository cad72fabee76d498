// Reads and checks parameters of nodes. They come from graph files, which anyone can write.
import { type Fields, isRecord } from '@pelmoria/contract'
import { parseColor } from '../pixels/color'

/**
 * Anything that is not a string reads as empty text, so callers can trim or measure the result
 * without a type check.
 */
export const str = (value: unknown): string => (typeof value === 'string' ? value : '')

/**
 * `Number.isFinite` does not convert its argument, so the string '2', NaN and Infinity are all
 * refused.
 */
export const isNum = (value: unknown): value is number => Number.isFinite(value)

/**
 * Both ends belong to the range.
 */
export const numIn = (value: unknown, min: number, max: number): value is number =>
  isNum(value) && value >= min && value <= max

export const intIn = (value: unknown, min: number, max: number): value is number =>
  Number.isInteger(value) && numIn(value, min, max)

export const rec = (value: unknown): Fields | undefined => (isRecord(value) ? value : undefined)

export const numOr = (value: unknown, fallback: number): number => (isNum(value) ? value : fallback)

/** `required` functions for input ports. */
export const always = (): boolean => true
export const never = (): boolean => false

/** Returns a fault in English for the agent, or null. */
export type Check = () => string | null

/** The first fault. Later checks do not run. */
export const first = (...checks: readonly Check[]): string | null => {
  for (const check of checks) {
    const fault = check()
    if (fault !== null) return fault
  }
  return null
}

/** Finds a parameter that is not allowed. */
export const only =
  (params: Fields, allowed: readonly string[]): Check =>
  () => {
    // Goes by keys, not values: a key set to undefined still counts as given. The first unknown
    // key in the object's order is the one named.
    const unknown = Object.keys(params).find((key) => !allowed.includes(key))
    return unknown === undefined
      ? null
      : `unknown param "${unknown}" (allowed: ${allowed.join(', ') || 'none'})`
  }

/**
 * Only undefined means left out. A null is tested like any other value, so `{ size: null }` fails
 * as an integer. `form` finishes the sentence after "must be".
 */
const optional =
  (params: Fields, key: string, fits: (value: unknown) => boolean, form: string): Check =>
  () =>
    params[key] === undefined || fits(params[key]) ? null : `${key} must be ${form}`

export const optNum = (params: Fields, key: string, min: number, max: number): Check =>
  optional(params, key, (value) => numIn(value, min, max), `a number ${min}–${max}`)

export const optInt = (params: Fields, key: string, min: number, max: number): Check =>
  optional(params, key, (value) => intIn(value, min, max), `an integer ${min}–${max}`)

export const optBool = (params: Fields, key: string): Check =>
  optional(params, key, (value) => typeof value === 'boolean', 'true or false')

/**
 * The cast is there for the type checker: a number or null simply is not in the list. Searching a
 * list also keeps inherited names like "toString" from matching.
 */
export const optEnum = (params: Fields, key: string, words: readonly string[]): Check =>
  optional(params, key, (value) => words.includes(value as string), `one of ${words.join(', ')}`)

export const optColor = (params: Fields, key: string): Check =>
  optional(params, key, (value) => parseColor(value) !== null, 'a colour like "#ff8800" or "#00000080"')
