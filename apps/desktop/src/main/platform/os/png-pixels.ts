import { inflateSync } from 'node:zlib'

interface Pixels {
  width: number
  height: number
  /** Red, green, blue and alpha of each pixel, row by row. */
  rgba: Buffer
}

/** Decodes the PNG files that ship with the application: 8 bits per channel with alpha, not interlaced. */
export function readPng(file: Uint8Array): Pixels {
  const bytes = Buffer.from(file.buffer, file.byteOffset, file.byteLength)
  const width = bytes.readUInt32BE(16)
  const height = bytes.readUInt32BE(20)
  if (bytes.readUInt32BE(24) !== 0x08060000 || bytes[28] !== 0) throw new Error('not an RGBA picture')

  const data: Buffer[] = []
  for (let at = 8; at < bytes.length; at += 12 + bytes.readUInt32BE(at)) {
    const length = bytes.readUInt32BE(at)
    if (bytes.toString('latin1', at + 4, at + 8) === 'IDAT')
      data.push(bytes.subarray(at + 8, at + 8 + length))
  }
  const rows = inflateSync(Buffer.concat(data))

  const row = width * 4
  const rgba = Buffer.alloc(row * height)
  for (let y = 0; y < height; y++) {
    const filter = rows[y * (row + 1)]
    for (let x = 0; x < row; x++) {
      const at = y * row + x
      const left = x >= 4 ? (rgba[at - 4] ?? 0) : 0
      const up = y > 0 ? (rgba[at - row] ?? 0) : 0
      const corner = x >= 4 && y > 0 ? (rgba[at - row - 4] ?? 0) : 0
      const guess = [0, left, up, (left + up) >> 1, paeth(left, up, corner)][filter ?? 0] ?? 0
      rgba[at] = (rows[y * (row + 1) + 1 + x] ?? 0) + guess
    }
  }
  return { width, height, rgba }
}

/** PNG's Paeth filter: the neighbour that is closest to left + up − corner. */
function paeth(left: number, up: number, corner: number): number {
  const slope = left + up - corner
  const [toLeft, toUp, toCorner] = [left, up, corner].map((value) => Math.abs(slope - value)) as [
    number,
    number,
    number,
  ]
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}
