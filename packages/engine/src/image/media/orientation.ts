const ORIENTATION = 0x0112
/** From here on the values tell of a camera that was held upright. */
const FIRST_TURNED = 5

/** Whether a JPEG is shown with its sides exchanged, by the note that the camera left. The first 64 KB are enough. */
export const isTurned = (head: Uint8Array): boolean => {
  const at = Buffer.from(head.buffer, head.byteOffset, head.length).indexOf('Exif\0\0', 0, 'latin1')
  if (at < 0) return false
  const tiff = new DataView(head.buffer, head.byteOffset + at + 6, head.length - at - 6)
  try {
    const little = tiff.getUint16(0) === 0x4949
    const list = tiff.getUint32(4, little)
    for (let i = 0; i < tiff.getUint16(list, little); i++) {
      const entry = list + 2 + i * 12
      if (tiff.getUint16(entry, little) === ORIENTATION)
        return tiff.getUint16(entry + 8, little) >= FIRST_TURNED
    }
  } catch {
    // The note is damaged.
  }
  return false
}
