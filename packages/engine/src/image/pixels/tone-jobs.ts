import type { MediaBytes } from '../flow/media-bytes'
import { changeEach, type PictureFile } from '../media/raster-files'
import { adjustRaster, sharpen, type Tone } from './adjust'
import { checkCanvas } from './check-canvas'
import { lanczosResize } from './lanczos-resize'
import type { Raster } from './raster'

/** A width wins over a factor, which is 2 when neither is given. */
export interface Upscale {
  factor?: number
  width?: number
  sharpen?: number
}

const upscale = (raster: Raster, { factor = 2, width, sharpen: amount = 0 }: Upscale): Raster => {
  const scale = width === undefined ? factor : width / raster.width
  const wide = Math.max(1, Math.round(raster.width * scale))
  const high = Math.max(1, Math.round(raster.height * scale))
  checkCanvas(wide, high)
  return sharpen(lanczosResize(raster, wide, high), amount)
}

export const TONE_JOBS = {
  adjustImages: (given: { images: PictureFile[]; tone: Tone }): Promise<MediaBytes[]> =>
    changeEach(given.images, (picture) => adjustRaster(picture, given.tone)),
  upscaleImages: (given: { images: PictureFile[]; size: Upscale }): Promise<MediaBytes[]> =>
    changeEach(given.images, (picture) => upscale(picture, given.size)),
}
