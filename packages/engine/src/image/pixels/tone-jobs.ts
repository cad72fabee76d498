/*
 * Pixel jobs that change the tone of pictures or enlarge them, one picture at a time through
 * `changeEach`. Enlarging works out the new size, checks it, resamples and then sharpens the
 * result.
 */
import type { MediaBytes } from '../flow/media-bytes'
import { changeEach, type PictureFile } from '../media/raster-files'
import { adjustRaster, sharpen, type Tone } from './adjust'
import { checkCanvas } from './check-canvas'
import { lanczosResize } from './lanczos-resize'
import type { Raster } from './raster'

/** `width` takes precedence over `factor`, which defaults to 2. */
export interface Upscale {
  factor?: number
  width?: number
  sharpen?: number
}

const upscale = (raster: Raster, { factor = 2, width, sharpen: amount = 0 }: Upscale): Raster => {
  // Both sides use one scale, which keeps the proportions: a 1000×600 picture with `width` 1500
  // gets 1.5 and becomes 1500×900.
  const scale = width === undefined ? factor : width / raster.width
  const wide = Math.max(1, Math.round(raster.width * scale))
  const high = Math.max(1, Math.round(raster.height * scale))
  // Has to come before the resampling, which would otherwise already do the work for a size that
  // is refused.
  checkCanvas(wide, high)
  return sharpen(lanczosResize(raster, wide, high), amount)
}

export const TONE_JOBS = {
  adjustImages: (given: { images: PictureFile[]; tone: Tone }): Promise<MediaBytes[]> =>
    changeEach(given.images, (picture) => adjustRaster(picture, given.tone)),
  upscaleImages: (given: { images: PictureFile[]; size: Upscale }): Promise<MediaBytes[]> =>
    changeEach(given.images, (picture) => upscale(picture, given.size)),
}
