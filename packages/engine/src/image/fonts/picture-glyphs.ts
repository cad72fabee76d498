// Reads the glyph pictures of macOS's emoji font from its table "sbix". They take 190 MB, so the font parser gets the
// font without them, and each picture is read from the file when it is needed.
import { closeSync, openSync, readSync } from 'node:fs'

const readAt = (file: string, start: number, length: number): Buffer => {
  const handle = openSync(file, 'r')
  try {
    const bytes = Buffer.alloc(length)
    return bytes.subarray(0, readSync(handle, bytes, 0, length, start))
  } finally {
    closeSync(handle)
  }
}

/** The first face of a font file without its glyph pictures, and where these begin, if there are any. */
export const readWithoutPictures = (file: string): { font: Buffer; picturesAt?: number } => {
  const start = readAt(file, 0, 16)
  const face = start.toString('latin1', 0, 4) === 'ttcf' ? start.readUInt32BE(12) : 0
  const header = readAt(file, face, 12)
  const records = readAt(file, face + 12, 16 * header.readUInt16BE(4))
  const parts: Buffer[] = [header, records]
  let picturesAt: number | undefined
  let end = header.length + records.length
  for (let at = 0; at < records.length; at += 16) {
    const offset = records.readUInt32BE(at + 8)
    const length = records.readUInt32BE(at + 12)
    if (records.toString('latin1', at, at + 4) === 'sbix') {
      picturesAt = offset
      records.write('none', at, 'latin1') // a table that no program knows
      records.writeUInt32BE(0, at + 12)
      continue
    }
    parts.push(readAt(file, offset, length))
    records.writeUInt32BE(end, at + 8)
    end += length
  }
  return { font: Buffer.concat(parts), picturesAt }
}

/** The PNG of a glyph for a font size; undefined if it has none. */
export const readGlyphPicture = (
  file: string,
  picturesAt: number,
  glyph: number,
  px: number,
): Buffer | undefined => {
  const sizes = readAt(file, picturesAt + 8, 4 * readAt(file, picturesAt + 4, 4).readUInt32BE())
  const starts = Array.from({ length: sizes.length / 4 }, (_, i) => picturesAt + sizes.readUInt32BE(4 * i))
  const at = starts.find((start) => readAt(file, start, 2).readUInt16BE() >= px) ?? starts.at(-1)
  if (at === undefined) return undefined
  const place = readAt(file, at + 4 + 4 * glyph, 8)
  const [from, to] = [place.readUInt32BE(0), place.readUInt32BE(4)]
  if (to <= from) return undefined
  const record = readAt(file, at + from, to - from)
  const type = record.toString('latin1', 4, 8)
  // Glyphs that look the same share a picture: the others only name its glyph.
  if (type === 'dupe') return readGlyphPicture(file, picturesAt, record.readUInt16BE(8), px)
  return type === 'png ' ? record.subarray(8) : undefined
}
