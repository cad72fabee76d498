/*
 * Finds a picture's size without decoding the picture: it turns the start of the base64 into
 * bytes, recognises the format by its signature and reads the fields at that format's offsets.
 * Unknown, damaged or too short data gives undefined instead of an error.
 */
import type { Size } from '@pelmoria/contract'
import { bytesOf } from '../../attachments/save-file'

/** As much base64 as holds the first 64 KiB, where almost every picture has its header. */
const HEAD_LENGTH = 87_380

/** The size of a PNG, JPEG or WebP picture in pixels, read from its header. */
export const imageSize = (base64: string): Size | undefined => {
  const bytes = headOf(base64)
  // The farthest fixed offset read below ends at byte 29, so 30 bytes keep those reads in range.
  if (!bytes || bytes.byteLength < 30) return undefined
  const latin = (from: number, to: number) => {
    let text = ''
    for (let at = from; at < to; at++) text += String.fromCharCode(bytes.getUint8(at))
    return text
  }
  if (latin(0, 4) === '\x89PNG') return { width: bytes.getUint32(16), height: bytes.getUint32(20) }
  if (bytes.getUint16(0) === 0xffd8) return jpegSize(bytes)
  if (latin(0, 4) === 'RIFF' && latin(8, 12) === 'WEBP') return webpSize(bytes, latin(12, 16))
  return undefined
}

const headOf = (base64: string): DataView | undefined => {
  try {
    // The cut length is a multiple of 4, so it never splits a base64 group.
    return new DataView(bytesOf(base64.slice(0, HEAD_LENGTH)).buffer)
  } catch {
    return undefined // no base64
  }
}

const jpegSize = (bytes: DataView): Size | undefined => {
  // The length after a marker counts its own two bytes but not the marker: from 2, a length of 4
  // leads to 8.
  for (let at = 2; at + 10 <= bytes.byteLength; at += 2 + bytes.getUint16(at + 2)) {
    if (bytes.getUint8(at) !== 0xff) return undefined
    const marker = bytes.getUint8(at + 1)
    // These three markers lie in the range but carry tables or are reserved, not a frame's size.
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { width: bytes.getUint16(at + 7), height: bytes.getUint16(at + 5) }
  }
  return undefined
}

const webpSize = (bytes: DataView, chunk: string): Size | undefined => {
  const uint24 = (at: number) => bytes.getUint16(at, true) | (bytes.getUint8(at + 2) << 16)
  switch (chunk) {
    case 'VP8 ':
      // The low 14 bits are the size and the upper two a scale: 0xc140 gives 320.
      return { width: bytes.getUint16(26, true) & 0x3fff, height: bytes.getUint16(28, true) & 0x3fff }
    case 'VP8L': {
      const bits = bytes.getUint32(21, true)
      // Both sizes are stored minus one in 14 bits each, so 319 means 320.
      return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >> 14) & 0x3fff) }
    }
    case 'VP8X':
      return { width: 1 + uint24(24), height: 1 + uint24(27) }
    default:
      return undefined
  }
}
