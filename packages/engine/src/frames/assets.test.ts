/*
 * Checks the picture functions on real temporary folders: upload bytes decide the kind, names are
 * cleaned, `addAsset` writes, and `listAssets` and `pictureReader` read within their budgets.
 * Files made with `Buffer.alloc` stand for pictures, so sizes are exact and the contents do not
 * matter to the listing.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MAX_ASSET_BYTES } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { PIXEL } from '../../testing/pixel'
import { tempFolder } from '../../testing/temp-db'
import { addAsset, listAssets } from './assets'
import { pictureReader } from './pictures'
import { ASSET_COPY } from './texts'
import { cleanAssetName, pictureKind } from './upload-checks'

const MIB = 1024 * 1024
/**
 * The three-byte JPEG signature, repeated up to `size` bytes. With size 3 the signature is the
 * whole file.
 */
const jpeg = (size: number) => Buffer.alloc(size, '\xff\xd8\xff', 'latin1').toString('base64')

// The SVG case puts a byte-order mark, a ">" inside a comment and an upper-case tag before the
// decision. A mere mention of the tag or a NUL byte after it gives null.
test.each([
  ['GIF89a', 'gif'],
  ['RIFF....WEBPVP8', 'webp'],
  ['RIFF....WAVE', null],
  ['\uFEFF <?xml version="1.0"?>\n<!-- a > b --><!DOCTYPE svg><!-- c --> <SVG>', 'svg'],
  [`${'<!-- a -->'.repeat(300)}<html>`, null],
  ['a text about <svg>', null],
  ['<svg>\0', null],
])('picture kind %#', (text, kind) => {
  expect(pictureKind(Buffer.from(text))).toBe(kind)
})

// In the last case the leading "_-" and the trailing "-b" both go, which leaves the 59 letters.
test.each([
  ['C:\\사진/../내 사진 (1).v2.PNG'.normalize('NFD'), '내-사진-1--v2.png'],
  ['COM¹.png', '_COM¹.png'],
  ['../..', 'image.png'],
  [`_-${'a'.repeat(59)}-b.gif`, `${'a'.repeat(59)}.png`],
])('%s is stored as %s', (name, cleaned) => {
  expect(cleanAssetName(name, 'png')).toBe(cleaned)
})

test('an upload gets the extension of its bytes and never replaces a file', () => {
  const cwd = tempFolder()
  const root = join(cwd, 'a', 'deck')
  // Without `makeRoot` the missing parent makes the upload fail, and the check below shows that no
  // part of the path was created.
  expect(() => addAsset(cwd, 'a.png', PIXEL.data, root, false)).toThrow(ASSET_COPY.assetNoFolder)
  expect(existsSync(root)).toBe(false)

  expect(addAsset(cwd, 'x/Logo.PNG', jpeg(MAX_ASSET_BYTES), root)).toEqual({ src: 'assets/Logo.jpg' })
  expect(addAsset(cwd, 'Logo', jpeg(3), root, false)).toEqual({ src: 'assets/Logo-2.jpg' })
  // Takes the names up to Logo-100, so the next upload must count on to 101.
  for (let n = 3; n <= 100; n++) writeFileSync(join(root, 'assets', `Logo-${n}.jpg`), '')
  expect(addAsset(cwd, 'Logo', jpeg(3), root)).toEqual({ src: 'assets/Logo-101.jpg' })
  // Logo.jpg plus the suffixes 2 to 101 make 101 files, so no temporary file is left behind.
  expect(readdirSync(join(root, 'assets'))).toHaveLength(101)
})

test.each([
  ['a line break', `${PIXEL.data.slice(0, 20)}\n${PIXEL.data.slice(20)}`, ASSET_COPY.assetBad],
  ['a data URL', `data:image/png;base64,${PIXEL.data}`, ASSET_COPY.assetBad],
  ['nothing', '', ASSET_COPY.assetBad],
  ['one byte too many', jpeg(MAX_ASSET_BYTES + 1), '그림 파일은 8MB까지예요'],
])('an upload of %s is refused', (_, data, text) => {
  const cwd = tempFolder()
  expect(() => addAsset(cwd, 'a.png', data, cwd)).toThrow(text)
  // Even the assets folder is missing, because the data is checked before anything is created.
  expect(readdirSync(cwd)).toEqual([])
})

test('the first 200 assets are listed in natural order, with previews within the limits', () => {
  const cwd = tempFolder()
  mkdirSync(join(cwd, 'assets', '0.png'), { recursive: true })
  // File 1 exceeds the limit for one preview. Files 2 to 33 take 32 × 0.5 MiB and use up the 16
  // MiB exactly, so 34 gets none. The empty files after it still fit into zero room.
  const size = (n: number) => (n === 1 ? 600 * 1024 : n <= 34 ? MIB / 2 : 0)
  for (let n = 1; n <= 250; n++) writeFileSync(join(cwd, 'assets', `${n}.png`), Buffer.alloc(size(n)))
  const assets = listAssets(cwd, cwd)
  // The folder "0.png" takes one of the 200 places before it is dropped, so the list ends at 199.
  expect(assets.at(-1)).toEqual({
    src: 'assets/199.png',
    name: '199.png',
    bytes: 0,
    preview: 'data:image/png;base64,',
  })
  expect(assets.filter(({ preview }) => preview === null).map(({ name }) => name)).toEqual([
    '1.png',
    '34.png',
  ])
})

test('pictures are inlined within the budgets of the frame and of the listing', () => {
  const cwd = tempFolder()
  writeFileSync(join(cwd, 'a.png'), Buffer.alloc(5 * MIB))
  const reader = pictureReader(cwd, 30 * MIB, cwd)
  // Each call asks for the same file six times in a new frame. The results fall from 3 to 1 to 0
  // because the frames share the budget of the listing.
  const inlined = () => Array(6).fill('a.png').map(reader.forFrame()).filter(Boolean).length
  expect([inlined(), inlined(), inlined()]).toEqual([3, 1, 0])
})
