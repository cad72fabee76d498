import type { MaskShape } from '@pelmoria/contract'
import { blur } from '../blur'
import { clamp01 } from '../clamp'
import { parseColor } from '../color'
import { grow } from '../grow'
import { newPlane } from '../plane'
import type { Plane, Raster } from '../raster'
import { backgroundOf } from './background-of'
import { colorDistance } from './color-distance'
import { drawShapes } from './draw-shapes'

export const MASK_SOURCES = ['shapes', 'background', 'subject', 'color', 'alpha'] as const

export interface MaskParams {
  /** Selects by drawn shapes, or by a property of the picture. */
  source?: (typeof MASK_SOURCES)[number]
  shapes?: MaskShape[]
  color?: string
  /** Maximum distance between colours that count as equal. */
  tolerance?: number
  /** Enlarges the mask by this many pixels; shrinks it if negative. */
  grow?: number
  /** Radius of the soft edge in pixels. */
  feather?: number
  invert?: boolean
}

const inverse = ({ width, height, data }: Plane): Plane => ({
  width,
  height,
  data: data.map((value) => 1 - value),
})

/** Computes a value for each pixel from the index of its first byte. */
const perPixel = ({ width, height }: Raster, value: (at: number) => number): Plane => {
  const plane = newPlane(width, height)
  for (let i = 0; i < plane.data.length; i++) plane.data[i] = value(i * 4)
  return plane
}

const colorMask = (raster: Raster, wanted: unknown, tolerance: number): Plane => {
  const color = parseColor(wanted)
  if (!color) throw new Error('no colour to select') // the node's check requires a colour
  return perPixel(raster, (at) => {
    const distance = colorDistance(raster.data, at, color)
    return distance === 0 ? 1 : clamp01((tolerance - distance) / Math.max(1, 0.25 * tolerance) + 0.5)
  })
}

const maskFromSource = (
  raster: Raster,
  { source = 'shapes', shapes = [], color, tolerance }: MaskParams,
): Plane => {
  switch (source) {
    case 'shapes':
      return drawShapes(raster.width, raster.height, shapes)
    case 'background':
      return blur(backgroundOf(raster, tolerance ?? 40), 1.7)
    case 'subject':
      return inverse(blur(backgroundOf(raster, tolerance ?? 40), 1.7))
    case 'color':
      return colorMask(raster, color, tolerance ?? 60)
    case 'alpha':
      return perPixel(raster, (at) => raster.data[at + 3]! / 255)
  }
}

/** The mask of one picture. 1 means selected. */
export const makeMask = (raster: Raster, params: MaskParams): Plane => {
  const { grow: reach = 0, feather = 0, invert = false } = params
  let mask = maskFromSource(raster, params)
  if (reach > 0) mask = grow(mask, reach)
  if (reach < 0) mask = inverse(grow(inverse(mask), -reach))
  if (feather > 0) mask = blur(mask, feather)
  return invert ? inverse(mask) : mask
}
