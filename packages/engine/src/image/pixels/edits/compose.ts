import { type LayerPlacement, placeLayer, type Size } from '@pelmoria/contract'
import { checkCanvas } from '../check-canvas'
import { parseColor } from '../color'
import { drawOver, solid } from '../composite'
import type { Raster } from '../raster'
import { scaleTo } from './scale-to'

/** A canvas in one colour, or a transparent one. */
export const plainCanvas = ({ width, height }: Size, color: unknown): Raster => {
  checkCanvas(width, height)
  return solid(width, height, parseColor(color) ?? { r: 0, g: 0, b: 0, a: 0 })
}

/** The picture on a background colour. Without a colour, the same picture. */
export const onColor = (picture: Raster, color: unknown): Raster => {
  if (!parseColor(color)) return picture
  const canvas = plainCanvas(picture, color)
  drawOver(canvas, picture, 0, 0)
  return canvas
}

/** Lays a picture over the canvas. */
export const addLayer = (canvas: Raster, layer: Raster, placement: LayerPlacement): void => {
  const { x, y, width, height } = placeLayer(canvas, layer, placement)
  checkCanvas(width, height)
  drawOver(canvas, scaleTo(layer, width, height), x, y, placement.opacity)
}
