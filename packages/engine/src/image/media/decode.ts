import type { MediaBytes } from '../flow/media-bytes'
import { MAX_PIXELS, type Raster } from '../pixels/raster'
import { PICTURE_COPY } from '../pixels/texts'
import { turn } from '../pixels/turn'
import { decodeJpeg, jpegHeader } from './jpeg'
import { orientationOf } from './orientation'
import { decodePng, pngHeader } from './png'

const codecOf = (mediaType: string) => {
  if (mediaType === 'image/png') return { headerOf: pngHeader, read: decodePng }
  if (mediaType === 'image/jpeg') return { headerOf: jpegHeader, read: decodeJpeg }
  throw new Error(PICTURE_COPY.noCodec)
}

/**
 * Goes by the given type; callers take it from the bytes. The size is the file's own claim, and a few bytes can claim
 * billions of pixels, so it is looked at first.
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

/** A picture as everyone sees it: phones store photos lying on their side, with a note of how the camera was held. */
export const decodeShown = (media: MediaBytes): Raster => {
  const raster = decode(media)
  const isJpeg = media.mediaType === 'image/jpeg'
  return isJpeg ? turn(raster, orientationOf(media.data.subarray(0, 2 ** 16))) : raster
}
