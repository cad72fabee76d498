/*
 * Checks the decoders against ImageMagick and against the encoders of this folder. Pictures are
 * written in many stored forms, read by both sides as 8-bit RGBA and compared by their largest
 * difference. Broken or oversized files must fail with the right message and without taking much
 * memory, and give no preview. The last tests cover previews and the orientation of photos.
 */
import { crc32, deflateSync } from 'node:zlib'
import { describe, expect, test as plain } from 'vitest'
import { difference, magick, testPicture } from '../../../testing/pictures'
import { testWith } from '../../../testing/test-with'
import { drawOver, solid } from '../pixels/composite'
import { decode, decodeShown } from './decode'
import { encodeJpeg } from './jpeg'
import { encodePng } from './png'
import { preview } from './preview'

/**
 * For the tests that run ImageMagick. Those under `plain` do without it.
 */
const test = testWith('identify')
/**
 * Neither side is a multiple of 8, so partly filled blocks and bytes are covered: at 1 bit per
 * pixel, a row of 37 ends 5 bits into its fifth byte.
 */
const glass = testPicture(37, 29, false)
const asPng = (data: Uint8Array) => decode({ mediaType: 'image/png', data })
const asJpeg = (data: Uint8Array) => decode({ mediaType: 'image/jpeg', data })

/** The picture as ImageMagick stores it in this format. */
const stored = (form: string, ...operations: string[]): Uint8Array =>
  magick(['png:-', ...operations, `${form}:-`], encodePng(glass))

/**
 * The defines force the colour type and bit depth. Without them ImageMagick picks a form that
 * suits the picture, and the case might test another one.
 */
const png = (colorType: number, bits: number, ...operations: string[]) =>
  stored('png', ...operations, '-define', `png:color-type=${colorType}`, '-define', `png:bit-depth=${bits}`)

describe('every stored form is read as ImageMagick reads it', () => {
  const grey = ['-alpha', 'off', '-colorspace', 'gray']
  // Draws a lime square and makes that colour transparent. Colour type 2 has no alpha channel, so
  // the file can only name one colour as transparent.
  const lime = ['-alpha', 'off', '-fill', 'lime', '-draw', 'rectangle 3,3 9,9', '-transparent', 'lime']
  // The number is the largest difference allowed per byte. It is 1 for 16-bit files, since
  // reducing samples to 8 bits can round differently. The files are written by functions, so
  // ImageMagick runs inside the test and not while the table is built.
  test.each<[string, () => Uint8Array, number]>([
    ['black and white', () => png(0, 1, ...grey, '-monochrome'), 0],
    ['4 greys', () => png(0, 2, ...grey, '-depth', '2'), 0],
    ['16-bit grey', () => png(0, 16, ...grey), 1],
    ['grey with alpha', () => png(4, 8, '-colorspace', 'gray'), 0],
    ['colours', () => png(2, 8, '-alpha', 'off'), 0],
    ['16-bit colours with alpha', () => png(6, 16, '-gamma', '1.3'), 1],
    ['a palette', () => stored('png8', '-colors', '12', '-transparent', 'white'), 0],
    ['one transparent colour', () => png(2, 8, ...lime), 0],
    ['interlaced', () => png(6, 8, '-interlace', 'PNG'), 0],
    ['interlaced palette', () => stored('png8', '-colors', '3', '-interlace', 'PNG'), 0],
  ])('PNG: %s', (_name, write, tolerance) => {
    const data = write()
    const raster = asPng(data)
    const theirs = magick(['-', '-depth', '8', 'rgba:-'], data)
    // `i | 3` is the index of the alpha byte of the same pixel: bytes 4 to 7 all look at byte 7.
    // Where ImageMagick sees full transparency, both sides become 0, because the hidden colours
    // there do not matter.
    const visible = (bytes: Uint8Array) => ({
      ...raster,
      data: bytes.map((value, i) => (theirs[i | 3] ? value : 0)),
    })
    expect(difference(visible(raster.data), visible(theirs)).most).toBeLessThanOrEqual(tolerance)
  })

  /** Marks the colours as RGB, as some programs do that write no JFIF marker. */
  const storedAsRgb = (jpeg: Uint8Array) => {
    // `jpegHeader` takes the colours as RGB if the last byte of this Adobe segment is 0, there are
    // three channels and no JFIF segment exists.
    const marker = Buffer.from('\xff\xd8\xff\xee\0\x0eAdobe\0\x64\0\0\0\0\0', 'latin1')
    // Drops the start marker (2 bytes) and the JFIF segment (18 bytes). If the latter stayed,
    // `rgb` would be false.
    return Buffer.concat([marker, jpeg.subarray(20)])
  }

  // The sampling factor 1x1 stores colour at full resolution, so different ways of enlarging it
  // cannot disturb the comparison.
  test.each<[string, () => Uint8Array]>([
    ['baseline', () => stored('jpg', '-alpha', 'off', '-sampling-factor', '1x1')],
    ['progressive', () => stored('jpg', '-alpha', 'off', '-interlace', 'JPEG', '-sampling-factor', '1x1')],
    ['grey', () => stored('jpg', '-alpha', 'off', '-colorspace', 'gray')],
    ['print colours', () => stored('jpg', '-alpha', 'off', '-colorspace', 'CMYK')],
    ['plain colours', () => storedAsRgb(stored('jpg', '-alpha', 'off', '-sampling-factor', '1x1'))],
  ])('JPEG: %s', (_name, write) => {
    const data = write()
    const raster = asJpeg(data)
    const theirs = { ...raster, data: magick(['-', '-depth', '8', 'rgba:-'], data) }
    // Decoders round differently when they turn blocks and colours back into pixels, so small
    // differences are normal.
    expect(difference(raster, theirs).most).toBeLessThanOrEqual(5)
  })
})

plain('what is written can be read again', () => {
  expect(asPng(encodePng(glass))).toEqual(glass)
  expect(asPng(encodePng(glass, { filterType: 0 }))).toEqual(glass)
  // A single colour survives JPEG nearly unchanged, which allows a tight limit.
  const flat = solid(50, 40, { r: 200, g: 100, b: 50, a: 255 })
  expect(difference(asJpeg(encodeJpeg(flat)), flat).most).toBeLessThan(4)
  // The second call uses the default quality of 80.
  expect(encodeJpeg(testPicture(99, 99), 10).length).toBeLessThan(encodeJpeg(testPicture(99, 99)).length)
})

/** A picture file with the given header and body. */
const pngFile = (width: number, height: number, { interlaced = 0, body = new Uint8Array() } = {}) => {
  // The length counts the data alone, while the checksum covers type and data. Both are right
  // here, so a reader gets as far as the fault that a case is about.
  const chunk = (type: string, data: Uint8Array) => {
    const whole = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)])
    whole.writeUInt32BE(data.length)
    whole.writeUInt32BE(crc32(whole.subarray(4, -4)), whole.length - 4)
    return whole
  }
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 6, 0, 0, interlaced])
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  const signature = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(body)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

describe('a file that is no good picture', () => {
  const tooBig = '이미지가 너무 커요'
  const broken = '이미지 파일을 읽지 못했어요 · 손상됐을 수 있어요'
  const jpeg = Buffer.from(encodeJpeg(glass))
  // Finds the frame segment. Its height and width are 16-bit numbers at offsets 5 and 7, so one
  // 32-bit write sets both to 0x2000 = 8192.
  const frame = jpeg.indexOf(Buffer.from([0xff, 0xc0]))
  const hugeJpeg = Buffer.from(jpeg)
  hugeJpeg.writeUInt32BE(0x2000_2000, frame + 5)
  const damaged = Buffer.from(encodePng(glass))
  // The signature and the header chunk end at byte 33. The size therefore still reads well, and
  // the damage shows only during decoding.
  damaged.writeUInt32BE(1, 60)

  plain.each<[string, string, Uint8Array, string]>([
    ['a PNG that claims 60,000 × 60,000', 'image/png', pngFile(60_000, 60_000), tooBig],
    ['a JPEG that claims 8192 × 8192', 'image/jpeg', hugeJpeg, tooBig],
    ['a damaged PNG', 'image/png', damaged, broken],
    ['half a PNG', 'image/png', encodePng(glass).subarray(0, 700), broken],
    ['half a JPEG', 'image/jpeg', jpeg.subarray(0, jpeg.length / 2), broken],
    ['text', 'image/png', Buffer.from('no picture'), broken],
    ['nothing', 'image/jpeg', new Uint8Array(), broken],
    [
      'more pixels than its size says',
      'image/png',
      pngFile(2, 2, { interlaced: 1, body: new Uint8Array(3e7) }),
      broken,
    ],
    [
      'a GIF',
      'image/gif',
      Buffer.from('GIF89a'),
      'WebP 이미지는 아직 자르거나 크기를 바꿀 수 없어요 · PNG나 JPEG로 주세요',
    ],
  ])('%s', (_name, mediaType, data, message) => {
    // Array buffers are measured because decoded pixels live there. The 2 × 2 case unpacks to 30
    // MB, so inflating it whole would exceed the 20 MB allowed below.
    const before = process.memoryUsage().arrayBuffers
    expect(() => decode({ mediaType, data })).toThrow(message)
    expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(20e6)
    // The same files must not make `preview` throw.
    expect(preview({ mediaType, data })).toBeNull()
  })
})

plain('data behind a PNG does not matter', () => {
  expect(asPng(Buffer.concat([encodePng(glass), Buffer.from('more')]))).toEqual(glass)
})

plain('a preview is small, and white where nothing is', () => {
  // Transparent black is the hard case: JPEG has no alpha, so without a white ground it would turn
  // black. The edges of the white square fall between pixels of the smaller picture, where hidden
  // black mixed in would leave grey.
  const cutOut = solid(1000, 500, { r: 0, g: 0, b: 0, a: 0 })
  drawOver(cutOut, solid(333, 333, { r: 255, g: 255, b: 255, a: 255 }), 111, 55)
  const shown = asJpeg(preview({ mediaType: 'image/png', data: encodePng(cutOut) }) ?? new Uint8Array())
  // 1000 × 500 shrinks by 0.384 to 384 × 192.
  expect(shown).toEqual(solid(384, 192, { r: 255, g: 255, b: 255, a: 255 }))
})

test.each([1, 2, 3, 4, 5, 6, 7, 8])('a photo with the note %i stands as ImageMagick turns it', (note) => {
  const jpeg = Buffer.from(encodeJpeg(testPicture(40, 24), 100))
  const exif = Buffer.from(
    '\xff\xe1\0\x22Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\0\0\0\0\0\0\0',
    'latin1',
  )
  // Puts the orientation into the metadata, which then goes right behind the two bytes of the
  // start marker.
  exif.writeUInt8(note, 29)
  const photo = Buffer.concat([jpeg.subarray(0, 2), exif, jpeg.subarray(2)])
  // Notes 5 to 8 include a quarter turn, so the sides change places.
  const size = note < 5 ? { width: 40, height: 24 } : { width: 24, height: 40 }
  const theirs = { ...size, data: magick(['-', '-auto-orient', '-depth', '8', 'rgba:-'], photo) }
  const shown = decodeShown({ mediaType: 'image/jpeg', data: photo })
  expect(shown).toMatchObject(size)
  expect(difference(shown, theirs).most).toBeLessThanOrEqual(5)
})
