import { inflateSync } from 'node:zlib'
import { type PackerOptions, PNG } from 'pngjs'
import type { Raster } from '../pixels/raster'

const fileOf = (bytes: Uint8Array): Buffer => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)

export const pngHeader = (bytes: Uint8Array): { width: number; height: number } => {
  const file = fileOf(bytes)
  return file.length < 33
    ? { width: 0, height: 0 }
    : { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
}

/** The compressed pixels, and the end of the picture: some programs append other data. */
const bodyOf = (file: Buffer): { packed: Buffer; end: number } => {
  const packed: Buffer[] = []
  let at = 8 // behind the signature
  let type = ''
  while (type !== 'IEND' && at + 12 <= file.length) {
    type = file.toString('latin1', at + 4, at + 8)
    // The codec would also read a second header, whose size was not checked.
    if (type === 'IHDR' && at > 8) throw new Error('a second header')
    const length = file.readUInt32BE(at)
    if (type === 'IDAT') packed.push(file.subarray(at + 8, at + 8 + length))
    at += length + 12
  }
  return { packed: Buffer.concat(packed), end: at }
}

/** Decodes every variant of PNG to 8-bit RGBA. */
export const decodePng = (bytes: Uint8Array): Raster => {
  const file = fileOf(bytes)
  const { width, height } = pngHeader(file)
  const { packed, end } = bodyOf(file)
  // The codec inflates an interlaced picture without a limit, so inflate it once with a limit first. A pixel has at
  // most 8 bytes.
  if (file[28] === 1) inflateSync(packed, { maxOutputLength: (width + 1) * (height + 1) * 8 })
  const { data } = PNG.sync.read(file.subarray(0, end))
  // A plain Uint8Array, because `slice` of a Buffer returns a view instead of a copy.
  return { width, height, data: new Uint8Array(data.buffer, data.byteOffset, data.length) }
}

export const encodePng = ({ width, height, data }: Raster, options: PackerOptions = {}): Uint8Array =>
  PNG.sync.write(Object.assign(new PNG(), { width, height, data: fileOf(data) }), { ...options })
