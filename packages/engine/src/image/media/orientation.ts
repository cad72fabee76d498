const ORIENTATION = 0x0112
/** From this EXIF orientation on, width and height are exchanged. */
const FIRST_TURNED = 5

/** The orientation of a JPEG by its EXIF data (1 to 8, where 1 is upright). The first 64 KB are enough. */
export const orientationOf = (head: Uint8Array): number => {
  const at = Buffer.from(head.buffer, head.byteOffset, head.length).indexOf('Exif\0\0', 0, 'latin1')
  if (at < 0) return 1
  const tiff = new DataView(head.buffer, head.byteOffset + at + 6, head.length - at - 6)
  try {
    const little = tiff.getUint16(0) === 0x4949
    const list = tiff.getUint32(4, little)
    for (let i = 0; i < tiff.getUint16(list, little); i++) {
      const entry = list + 2 + i * 12
      if (tiff.getUint16(entry, little) === ORIENTATION) return tiff.getUint16(entry + 8, little)
    }
  } catch {
    // The EXIF data is damaged.
  }
  return 1
}

/** Whether a JPEG is displayed with width and height exchanged. */
export const isTurned = (head: Uint8Array): boolean => orientationOf(head) >= FIRST_TURNED
