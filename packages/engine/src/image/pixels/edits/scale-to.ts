import { isOpaque } from '../change-size'
import { lanczosResize } from '../lanczos-resize'
import type { Raster } from '../raster'
import { resize } from '../resize'

/**
 * Scales with the quick method if the picture is opaque and shrinks. That method would blur enlarged pictures and give
 * cut-outs a dark edge. Returns the same picture if nothing changes.
 */
export const scaleTo = (raster: Raster, width: number, height: number): Raster => {
  if (raster.width === width && raster.height === height) return raster
  const grows = width > raster.width || height > raster.height
  return grows || !isOpaque(raster) ? lanczosResize(raster, width, height) : resize(raster, width, height)
}
