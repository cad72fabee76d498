import { isOpaque } from '../change-size'
import { lanczosResize } from '../lanczos-resize'
import type { Raster } from '../raster'
import { resize } from '../resize'

/**
 * Brings a picture to a size: the quick way when it is opaque and shrinks. The quick way would blur what grows, and give
 * cut-outs a dark edge. A picture that has the size already is returned itself.
 */
export const scaleTo = (raster: Raster, width: number, height: number): Raster => {
  if (raster.width === width && raster.height === height) return raster
  const grows = width > raster.width || height > raster.height
  return grows || !isOpaque(raster) ? lanczosResize(raster, width, height) : resize(raster, width, height)
}
