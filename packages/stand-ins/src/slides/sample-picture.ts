import { crc32, deflateSync } from 'node:zlib'

const [WIDTH, HEIGHT] = [760, 1080]

type Colour = readonly number[]

const mix = (from: Colour, to: Colour, share: number): Colour =>
  from.map((part, index) => part + ((to[index] ?? 0) - part) * Math.min(1, Math.max(0, share)))

const HILLS = [
  { top: 680, wave: 150, colour: [122, 118, 160] },
  { top: 790, wave: 190, colour: [72, 78, 124] },
  { top: 920, wave: 230, colour: [34, 44, 82] },
]

/** A sun over hills; edges are one pixel soft. */
const colourAt = (x: number, y: number): Colour => {
  const sky = mix([58, 72, 128], [255, 190, 140], y / 680)
  const withSun = mix(sky, [255, 243, 220], 130 - Math.hypot(x - 300, y - 560))
  return HILLS.reduce(
    (behind, { top, wave, colour }) => mix(behind, colour, y - top - 45 * Math.sin(x / wave + top)),
    withSun,
  )
}

const chunk = (type: string, data: Buffer): Buffer => {
  const whole = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)])
  whole.writeUInt32BE(data.length)
  whole.writeUInt32BE(crc32(whole.subarray(4, -4)), whole.length - 4)
  return whole
}

/** A PNG file of a landscape, 760 by 1080. */
export const samplePicture = (): Buffer => {
  const rowBytes = 1 + 3 * WIDTH
  const rows = Buffer.alloc(rowBytes * HEIGHT)
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) rows.set(colourAt(x, y), y * rowBytes + 1 + 3 * x)
  }
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0])
  header.writeUInt32BE(WIDTH)
  header.writeUInt32BE(HEIGHT, 4)
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
