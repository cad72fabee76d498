import type { Color } from '../color'

/** How far the pixel whose first byte is at `at` is from a colour, whatever their alphas. */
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
