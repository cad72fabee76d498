// Removes damage that the font parser cannot cope with. One damaged face makes it refuse a whole collection, and a
// damaged layout table can cost it minutes and all memory.

const MAX_FACES = 32

/**
 * The first bytes of a single font. Any file but these and collections is refused, since the parser would try rarer
 * formats on it, whatever its bytes are.
 */
const FONT_STARTS = ['\0\x01\0\0', 'OTTO', 'true']

/** Tables for ligatures and kerning. A face can be drawn without them. */
const LAYOUT_TABLES = ['GSUB', 'GPOS']

const tagAt = (file: DataView, at: number): string =>
  String.fromCharCode(...new Uint8Array(file.buffer, file.byteOffset + at, 4))

/** The checksum as font files define it: the sum of the table's 32-bit words, padded with zeros. */
const checksum = (file: DataView, start: number, length: number): number => {
  let sum = 0
  const whole = length - (length % 4)
  for (let at = 0; at < whole; at += 4) sum = (sum + file.getUint32(start + at)) >>> 0
  for (let at = whole; at < length; at++)
    sum = (sum + file.getUint8(start + at) * 256 ** (3 - (at % 4))) >>> 0
  return sum
}

const isIntact = (file: DataView, record: number): boolean => {
  const start = file.getUint32(record + 8)
  const length = file.getUint32(record + 12)
  return start + length <= file.byteLength && checksum(file, start, length) === file.getUint32(record + 4)
}

/** Empties the damaged layout tables of a face. Returns false when the face itself is damaged. */
const repairFace = (file: DataView, face: number): boolean => {
  const header = 12 + 16 * file.getUint16(face + 4)
  for (let record = face + 12; record < face + header; record += 16) {
    if (file.getUint32(record + 8) < header) return false // the table would overlap the header
    if (LAYOUT_TABLES.includes(tagAt(file, record)) && !isIntact(file, record)) file.setUint32(record + 12, 0)
  }
  return true
}

const tryRepairFace = (file: DataView, face: number): boolean => {
  try {
    return repairFace(file, face)
  } catch {
    return false // the face lies outside the file
  }
}

/** Edits a font file in memory so that the parser skips its damaged parts. */
export const leaveOutDamage = (bytes: Uint8Array): void => {
  const file = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const start = tagAt(file, 0)
  if (FONT_STARTS.includes(start)) {
    repairFace(file, 0)
    return
  }
  if (start !== 'ttcf') throw new Error('no OpenType font')
  const count = Math.min(file.getUint32(8), MAX_FACES)
  const faces = Array.from({ length: count }, (_, i) => file.getUint32(12 + 4 * i))
  const sound = faces.filter((face) => tryRepairFace(file, face))
  file.setUint32(8, sound.length)
  for (const [i, face] of sound.entries()) file.setUint32(12 + 4 * i, face)
}
