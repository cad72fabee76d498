const MAX_SRC_LENGTH = 300
const SEGMENT = '[\\p{L}\\p{N}_-][\\p{L}\\p{M}\\p{N}_.-]{0,99}'
const SEGMENTS = new RegExp(`^(?:${SEGMENT}/){0,4}${SEGMENT}$`, 'u')

/** Whether the value is a valid picture path: relative, without "..", and with the extension of a picture. */
export const srcOf = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length <= MAX_SRC_LENGTH &&
  !value.includes('..') &&
  /\.(?:png|jpe?g|gif|webp|svg)$/i.test(value) &&
  SEGMENTS.test(value)
