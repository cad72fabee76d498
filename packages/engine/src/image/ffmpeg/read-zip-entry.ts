import { Readable } from 'node:stream'
import { createInflateRaw } from 'node:zlib'

const END_RECORD = 0x06054b50
const END_SIZE = 22
const LONGEST_COMMENT = 65_535
const DIRECTORY_RECORD = 0x02014b50
const DIRECTORY_SIZE = 46
const LOCAL_HEADER = 0x04034b50
const LOCAL_SIZE = 30

const STORED = 0
const DEFLATED = 8

const findEnd = (zip: Buffer): number => {
  const last = zip.length - END_SIZE
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--)
    if (zip.readUInt32LE(at) === END_RECORD) return at
  return -1
}

/**
 * Returns the first entry whose name matches, or null. The data comes in chunks, because inflating a program at once
 * would block the engine. Checksums are not compared: the caller has verified the whole archive.
 */
export const readZipEntry = (
  archive: Uint8Array,
  fits: (name: string) => boolean,
): { name: string; data: Readable } | null => {
  const zip = Buffer.from(archive.buffer, archive.byteOffset, archive.length)
  const end = findEnd(zip)
  if (end < 0) return null
  let at = zip.readUInt32LE(end + 16)
  for (let left = zip.readUInt16LE(end + 10); left > 0 && at + DIRECTORY_SIZE <= zip.length; left--) {
    if (zip.readUInt32LE(at) !== DIRECTORY_RECORD) return null
    const nameEnd = at + DIRECTORY_SIZE + zip.readUInt16LE(at + 28)
    const name = zip.toString('utf8', at + DIRECTORY_SIZE, nameEnd)
    if (fits(name)) {
      const data = readData(zip, zip.readUInt32LE(at + 42), {
        method: zip.readUInt16LE(at + 10),
        size: zip.readUInt32LE(at + 20),
      })
      return data && { name, data }
    }
    at = nameEnd + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32)
  }
  return null
}

const readData = (
  zip: Buffer,
  header: number,
  { method, size }: { method: number; size: number },
): Readable | null => {
  if (header + LOCAL_SIZE > zip.length || zip.readUInt32LE(header) !== LOCAL_HEADER) return null
  const start = header + LOCAL_SIZE + zip.readUInt16LE(header + 26) + zip.readUInt16LE(header + 28)
  if (start + size > zip.length) return null
  const data = zip.subarray(start, start + size)
  if (method === STORED) return Readable.from([data])
  return method === DEFLATED ? createInflateRaw({ chunkSize: 1 << 18 }).end(data) : null
}
