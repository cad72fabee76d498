/*
 * Checks `imageSize` against hand-built headers of each supported format and against data that
 * must give no size. `base64` appends 40 zero bytes, so that short samples still pass the minimum
 * length and reach the format checks.
 */
import { expect, test } from 'vitest'
import { imageSize } from './image-size'

/** Letters and bytes, followed by nothing of interest. */
const base64 = (...parts: (string | number[])[]) =>
  btoa(
    [...parts, '\0'.repeat(40)]
      .map((part) => (typeof part === 'string' ? part : String.fromCharCode(...part)))
      .join(''),
  )
/**
 * The four zeros fill the file's length field, which `imageSize` does not read.
 */
const webp = (chunk: string, ...rest: number[]) => base64('RIFF', [0, 0, 0, 0], 'WEBP', chunk, rest)
const FOUR = [0, 0, 0, 0]

// PNG sizes have the high byte first: 0, 0, 4, 0 is 1024 and 0, 0, 3, 1 is 769.
test.each([
  ['PNG', base64('\x89PNG\r\n\x1a\n', FOUR, 'IHDR', [0, 0, 4, 0], [0, 0, 3, 1]), [1024, 769]],
  [
    'progressive JPEG',
    base64([0xff, 0xd8, 0xff, 0xe0, 0, 4, 1, 1, 0xff, 0xc2, 0, 17, 8, 1, 2, 3, 4]),
    [772, 258],
  ],
  ['lossy WebP', webp('VP8 ', ...FOUR, 0, 0, 0, 0, 0, 0, 0x40, 0xc1, 0x20, 0x40), [320, 32]],
  ['lossless WebP', webp('VP8L', ...FOUR, 0x2f, 0x3f, 0xc1, 0x07, 0x00), [320, 32]],
  ['extended WebP', webp('VP8X', ...FOUR, ...FOUR, 0x3f, 1, 0, 0x1f, 0, 0), [320, 32]],
  [
    'JPEG with its size beyond the first 64 KiB',
    base64([0xff, 0xd8, 0xff, 0xe1, 0xff, 0xff], 'x'.repeat(70_000)),
    [],
  ],
  ['JPEG with a torn segment', base64([0xff, 0xd8, 0, 0, 0xff, 0xc0, 0, 17, 8, 1, 2, 3, 4]), []],
  ['GIF', base64('GIF89a'), []],
  ['text that is no base64', '그림', []],
])('the size of a %s', (_, data, [width, height]) => {
  // An empty expected size leaves `width` undefined, so the same line also expects undefined.
  expect(imageSize(data)).toEqual(width && { width, height })
})
