// Alpha blending. All pictures have straight (not premultiplied) alpha.
import { clamp01 } from './clamp'
import type { Color } from './color'
import type { Plane, Raster } from './raster'

/** Blends a colour with alpha 0 to 1 over the pixel that starts at byte `at`. */
export const blendPixel = (
  { data }: Raster,
  at: number,
  r: number,
  g: number,
  b: number,
  alpha: number,
): void => {
  if (alpha <= 0) return
  const under = (data[at + 3]! / 255) * (1 - alpha)
  const total = alpha + under
  data[at] = (r * alpha + data[at]! * under) / total + 0.5
  data[at + 1] = (g * alpha + data[at + 1]! * under) / total + 0.5
  data[at + 2] = (b * alpha + data[at + 2]! * under) / total + 0.5
  data[at + 3] = total * 255 + 0.5
}

/** Draws the source with its top left corner at (x, y), which can be outside the target. */
export const drawOver = (target: Raster, source: Raster, x: number, y: number, opacity = 1): void => {
  const left = Math.max(0, x)
  const right = Math.min(target.width, x + source.width)
  const bottom = Math.min(target.height, y + source.height)
  for (let row = Math.max(0, y); row < bottom; row++) {
    let from = ((row - y) * source.width + left - x) * 4
    let to = (row * target.width + left) * 4
    for (let column = left; column < right; column++, from += 4, to += 4) {
      const { data } = source
      const alpha = (data[from + 3]! / 255) * opacity
      blendPixel(target, to, data[from]!, data[from + 1]!, data[from + 2]!, alpha)
    }
  }
}

/** Draws a colour where the plane is not 0. */
export const paint = (target: Raster, { data }: Plane, { r, g, b, a }: Color): void => {
  for (let i = 0; i < data.length; i++) blendPixel(target, i * 4, r, g, b, data[i]! * (a / 255))
}

export const solid = (width: number, height: number, { r, g, b, a }: Color): Raster => {
  const data = new Uint8Array(width * height * 4)
  for (let i = 0; i < data.length; i += 4) {
    data[i] = r
    data[i + 1] = g
    data[i + 2] = b
    data[i + 3] = a
  }
  return { width, height, data }
}

/** Interpolates between the base (plane 0) and the top (plane 1). All have the same size. */
export const mix = (base: Raster, top: Raster, plane: Plane): Raster => {
  const data = new Uint8Array(base.data.length)
  for (let i = 0; i < data.length; i++) {
    const share = clamp01(plane.data[i >> 2]!)
    data[i] = base.data[i]! * (1 - share) + top.data[i]! * share + 0.5
  }
  return { width: base.width, height: base.height, data }
}

/** The picture on a white background. */
export const onWhite = ({ width, height, data: source }: Raster): Raster => {
  const data = new Uint8Array(source.length)
  for (let i = 0; i < data.length; i += 4) {
    const alpha = source[i + 3]! / 255
    const white = 255 * (1 - alpha) + 0.5
    data[i] = source[i]! * alpha + white
    data[i + 1] = source[i + 1]! * alpha + white
    data[i + 2] = source[i + 2]! * alpha + white
    data[i + 3] = 255
  }
  return { width, height, data }
}
