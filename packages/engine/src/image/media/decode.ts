import type { MediaBytes } from '../flow/media-bytes'
import { MAX_PIXELS, type Raster } from '../pixels/raster'
import { PICTURE_COPY } from '../pixels/texts'
import { applyOrientation } from '../pixels/turn'
import { decodeJpeg, jpegHeader } from './jpeg'
import { orientationOf } from './orientation'
import { decodePng, pngHeader } from './png'

const codecOf = (mediaType: string) => {
  if (mediaType === 'image/png') return { headerOf: pngHeader, read: decodePng }
  if (mediaType === 'image/jpeg') return { headerOf: jpegHeader, read: decodeJpeg }
  throw new Error(PICTURE_COPY.noCodec)
}

/**
 * Decodes by the given type, which callers read from the bytes. The size in the header is checked first: a few bytes
 * can claim billions of pixels.
 */
export const decode = ({ mediaType, data }: MediaBytes): Raster => {
  const { headerOf, read } = codecOf(mediaType)
  const { width, height } = headerOf(data)
  if (width * height > MAX_PIXELS) throw new Error(PICTURE_COPY.tooBig)
  try {
    if (width * height === 0) throw new Error('the file names no size')
    return read(data)
  } catch (cause) {
    throw new Error(PICTURE_COPY.broken, { cause })
  }
}

/** A picture as it is meant to be seen: phones store photos unrotated, with the orientation in their metadata. */
export const decodeShown = (media: MediaBytes): Raster => {
  const raster = decode(media)
  const isJpeg = media.mediaType === 'image/jpeg'
  return isJpeg ? applyOrientation(raster, orientationOf(media.data.subarray(0, 2 ** 16))) : raster
}
