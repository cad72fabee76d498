import { expect, test } from 'vitest'
import { ATTACHMENT_COPY, checkFiles, checkImages } from './attachment'

const image = (length = 4, mediaType = 'image/png') => ({ mediaType, data: 'A'.repeat(length) })
const file = (length = 4) => ({ name: 'a.txt', ...image(length, '') })
const several = <Item>(count: number, item: Item): Item[] => Array.from({ length: count }, () => item)
const { tooMany, badType, tooBig, filesTooMany, fileBad } = ATTACHMENT_COPY

test('pictures are taken up to their number and size', () => {
  expect(checkImages(undefined)).toEqual([])
  expect(checkImages(several(10, image(500_000)))).toHaveLength(10)
  expect(checkImages([image(3_500_000)])).toHaveLength(1)
})

test.each([
  ['eleven', several(11, image()), tooMany],
  ['a drawing', [image(4, 'image/svg+xml')], badType],
  ['something else than a list', { 0: image() }, badType],
  ['nothing in the list', [null], badType],
  ['without bytes', [image(0)], tooBig],
  ['one too big', [image(3_500_001)], tooBig],
  ['too big together', several(2, image(2_500_001)), tooBig],
])('pictures are refused: %s', (_, images, why) => {
  expect(() => checkImages(images)).toThrow(why)
})

test('files share their number with the uploads and their size with the pictures', () => {
  expect(checkFiles(undefined, [], null)).toEqual({ files: [], uploads: [] })
  expect(checkFiles(several(9, file()), [image()], ['1']).files).toHaveLength(9)
  const refused: [unknown, object[], unknown, string][] = [
    [several(9, file()), [], ['1', '2'], filesTooMany],
    [[file(2_500_001)], [image(2_500_000)], [], tooBig],
    [[], [], ['1', '1'], fileBad],
    [[], [], [1], fileBad],
    [[image()], [], [], fileBad],
    ['a.txt', [], [], fileBad],
  ]
  for (const [files, images, uploads, why] of refused) {
    expect(() => checkFiles(files, images as never, uploads)).toThrow(why)
  }
})
