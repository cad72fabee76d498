import type { Color } from '../color'

/** Distance between a colour and the pixel that starts at byte `at`, ignoring alpha. */
export const colorDistance = (
  data: Uint8Array,
  at: number,
  { r, g, b }: Pick<Color, 'r' | 'g' | 'b'>,
): number => {
  const red = data[at]! - r
  const green = data[at + 1]! - g
  const blue = data[at + 2]! - b
  return Math.sqrt(red * red + green * green + blue * blue)
}
