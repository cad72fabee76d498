/*
 * Encodes an RGB picture as a PNG in memory: the caller paints raw rows into one buffer, which is
 * then compressed and wrapped, with a header and an end mark, in checksummed chunks.
 */
import { crc32, deflateSync } from 'node:zlib'

const chunk = (type: string, data: Buffer): Buffer => {
  const whole = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)])
  whole.writeUInt32BE(data.length)
  // The checksum covers the type and the data, but neither the length nor its own four bytes.
  whole.writeUInt32BE(crc32(whole.subarray(4, -4)), whole.length - 4)
  return whole
}

/** Creates a PNG file. `paintRow` fills one row after the other, with three bytes per pixel. */
export const writePng = (
  width: number,
  height: number,
  paintRow: (row: Buffer, y: number) => void,
): Buffer => {
  // The extra byte is the row's filter type, left at zero for no filter; a width of 760 gives 2281
  // bytes.
  const rowBytes = 1 + 3 * width
  const rows = Buffer.alloc(rowBytes * height)
  for (let y = 0; y < height; y++) paintRow(rows.subarray(y * rowBytes + 1, (y + 1) * rowBytes), y)
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0])
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows, { level: 1 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
