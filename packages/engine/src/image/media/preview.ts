import type { MediaBytes } from '../flow/media-bytes'
import { onWhite } from '../pixels/composite'
import { fit, resize } from '../pixels/resize'
import { decodeShown } from './decode'
import { encodeJpeg } from './jpeg'

/** A small JPEG of a picture; none when it cannot be read. */
export const preview = (media: MediaBytes, side = 384, quality = 72): Uint8Array | null => {
  try {
    const raster = decodeShown(media)
    const { width, height } = fit(raster, side)
    // White comes first: resizing mixes in the colours of transparent pixels, which would draw an edge around cut-outs.
    return encodeJpeg(resize(onWhite(raster), width, height), quality)
  } catch {
    return null // the picture is then shown in full, or not at all
  }
}
