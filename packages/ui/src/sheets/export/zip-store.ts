/**
 * Packs named byte arrays into a ZIP archive held in memory. For each entry it writes a local
 * header with the data and a matching directory entry, then joins the data, the directory and the
 * end record into one array. The checksums come from a table that is built once, on load.
 */
export interface ZipEntry {
  name: string
  bytes: Uint8Array
}

/**
 * The CRC-32 remainder of each possible byte, so that crc32 takes one lookup per byte instead of
 * eight steps.
 */
const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1
  return crc
})

export const crc32 = (bytes: Uint8Array): number => {
  let crc = 0xffffffff
  for (const byte of bytes) crc = (CRC_TABLE[(crc ^ byte) & 0xff] ?? 0) ^ (crc >>> 8)
  // "~" gives a signed number, and ">>> 0" makes it unsigned again. Empty input gives 0.
  return ~crc >>> 0
}

const VERSION = 20
const UTF8_NAMES = 0x0800

/**
 * ZIP stores numbers with the lowest byte first: 20 becomes 20, 0.
 */
const u16 = (number: number) => [number & 0xff, (number >>> 8) & 0xff]
const u32 = (number: number) => [...u16(number), ...u16(number >>> 16)]
const zeros = (count: number) => new Array<number>(count).fill(0)
const lengthOf = (pieces: ArrayLike<number>[]) => pieces.reduce((sum, { length }) => sum + length, 0)

/** A ZIP archive of the entries, without compression. */
export const zipStore = (files: ZipEntry[]): Uint8Array<ArrayBuffer> => {
  const entries: ArrayLike<number>[] = []
  const directory: ArrayLike<number>[] = []
  for (const { name, bytes } of files) {
    const nameBytes = new TextEncoder().encode(name)
    // The fields that the local header and the directory entry share.
    const shared = [
      u16(VERSION),
      u16(UTF8_NAMES),
      zeros(6), // method, time, date
      u32(crc32(bytes)),
      u32(bytes.length),
      u32(bytes.length),
      u16(nameBytes.length),
      zeros(2), // extra field
    ].flat()
    // The zeros: comment, disk, attributes.
    directory.push(u32(0x02014b50), u16(VERSION), shared, zeros(10), u32(lengthOf(entries)), nameBytes)
    // Added after the directory entry, which needs the length of the entries so far as the offset
    // of this header.
    entries.push(u32(0x04034b50), shared, nameBytes, bytes)
  }
  const count = u16(files.length)
  const end = [
    u32(0x06054b50),
    zeros(4),
    count,
    count,
    u32(lengthOf(directory)),
    u32(lengthOf(entries)),
    zeros(2),
  ]

  const pieces = [...entries, ...directory, ...end]
  const archive = new Uint8Array(lengthOf(pieces))
  let offset = 0
  for (const piece of pieces) {
    archive.set(piece, offset)
    offset += piece.length
  }
  return archive
}
