import type { Box, Size } from '@pelmoria/contract'
import { checkCanvas } from '../check-canvas'
import { newPlane } from '../plane'
import type { Plane, Raster } from '../raster'

/**
 * How to enlarge a canvas: to an aspect ratio such as "16:9" around the picture, or by shares of its width and height.
 */
export interface Extent {
  aspect?: string
  left?: number
  right?: number
  top?: number
  bottom?: number
}

/** The size of the enlarged canvas and the picture's position on it. */
export const outpaintBox = ({ width, height }: Size, extent: Extent): Box => {
  if (extent.aspect !== undefined) {
    const [across = 1, down = 1] = extent.aspect.split(':').map(Number)
    const wide = Math.max(width, Math.round((height * across) / down))
    const high = Math.max(height, Math.round((wide * down) / across))
    return {
      width: wide,
      height: high,
      x: Math.floor((wide - width) / 2),
      y: Math.floor((high - height) / 2),
    }
  }
  const { left = 0, right = 0, top = 0, bottom = 0 } = extent
  const [x, y] = [Math.round(left * width), Math.round(top * height)]
  return {
    width: width + x + Math.round(right * width),
    height: height + y + Math.round(bottom * height),
    x,
    y,
  }
}

/** The picture on the enlarged canvas, with its edge pixels repeated outwards. */
export const stretchEdges = (picture: Raster, { width, height, x, y }: Box): Raster => {
  checkCanvas(width, height)
  const { data } = picture
  const canvas = new Uint8Array(width * height * 4)
  for (let row = 0, to = 0; row < height; row++) {
    const from = Math.min(picture.height - 1, Math.max(0, row - y)) * picture.width
    for (let column = 0; column < width; column++, to += 4) {
      const at = (from + Math.min(picture.width - 1, Math.max(0, column - x))) * 4
      canvas[to] = data[at]!
      canvas[to + 1] = data[at + 1]!
      canvas[to + 2] = data[at + 2]!
      canvas[to + 3] = data[at + 3]!
    }
  }
  return { width, height, data: canvas }
}

/** A mask that selects the canvas around the picture. */
export const aroundPicture = (picture: Size, { width, height, x, y }: Box): Plane => {
  const plane = newPlane(width, height, 1)
  for (let row = y; row < y + picture.height; row++) {
    plane.data.fill(0, row * width + x, row * width + x + picture.width)
  }
  return plane
}
