import { decode, encode } from 'jpeg-js'
import { MAX_PIXELS, type Raster } from '../pixels/raster'

/**
 * Memory limit of the decoder. It uses up to 28 bytes per pixel for a picture with four channels; 29 leaves some room.
 */
const DECODER_MB = Math.ceil((MAX_PIXELS * 29) / 2 ** 20)

/** The format stores each side in 16 bits. */
const MAX_SIDE = 0xffff

/** Start-of-frame markers. 0xC4, 0xC8 and 0xCC lie in the same range, but start other segments. */
const isFrame = (marker: number): boolean =>
  marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

/** Reads the segments before the pixels. `rgb` is true when the colours are stored as RGB instead of YCbCr. */
export const jpegHeader = (bytes: Uint8Array): { width: number; height: number; rgb: boolean } => {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  const header = { width: 0, height: 0, rgb: false }
  let channels = 0
  let jfif = false
  let at = 2
  while (at + 16 <= file.length) {
    const marker = file.readUInt16BE(at) - 0xff00
    if (marker === 0xda) break
    if (marker <= 0 || marker === 0xff) {
      at++
      continue
    }
    if (isFrame(marker)) {
      header.height = file.readUInt16BE(at + 5)
      header.width = file.readUInt16BE(at + 7)
      channels = file.readUInt8(at + 9)
    }
    if (marker === 0xe0 && file.toString('latin1', at + 4, at + 8) === 'JFIF') jfif = true
    if (marker === 0xee && file.toString('latin1', at + 4, at + 9) === 'Adobe') {
      header.rgb = file.readUInt8(at + 15) === 0
    }
    at += 2 + file.readUInt16BE(at + 2)
  }
  return { ...header, rgb: header.rgb && channels === 3 && !jfif }
}

/** The pixels as stored, without applying the orientation. */
export const decodeJpeg = (bytes: Uint8Array): Raster => {
  const { width, height, data } = decode(bytes, {
    useTArray: true,
    maxResolutionInMP: MAX_PIXELS / 1e6,
    maxMemoryUsageInMB: DECODER_MB,
    ...(jpegHeader(bytes).rgb && { colorTransform: false }),
  })
  return { width, height, data }
}

/** Ignores alpha: transparent pixels show their hidden colours. */
export const encodeJpeg = ({ width, height, data }: Raster, quality = 80): Uint8Array => {
  if (Math.max(width, height) > MAX_SIDE) throw new Error(`a JPEG has at most ${MAX_SIDE} pixels on a side`)
  return encode({ width, height, data }, quality).data
}
