import type { MediaBytes } from '../flow/media-bytes'
import { onWhite } from '../pixels/composite'
import { fit, resize } from '../pixels/resize'
import { decodeShown } from './decode'
import { encodeJpeg } from './jpeg'

/** A thumbnail as JPEG. Null when the picture cannot be read. */
export const preview = (media: MediaBytes, side = 384, quality = 72): Uint8Array | null => {
  try {
    const raster = decodeShown(media)
    const { width, height } = fit(raster, side)
    // Put the picture on white before resizing, which mixes in the hidden colours of transparent pixels and would draw
    // an edge around cut-outs.
    return encodeJpeg(resize(onWhite(raster), width, height), quality)
  } catch {
    return null // the page shows the full picture or none
  }
}
