/*
 * Runs `fit` on made-up attachments and compares how many images and files it keeps, and its error
 * text.
 */
import { expect, test } from 'vitest'
import { fit } from './fit'

/**
 * Only the length of `data` matters to `fit`, not its content.
 */
const image = (length: number) => ({ mediaType: 'image/png', data: 'A'.repeat(length) })
const file = (length: number) => ({ ...image(length), name: 'a' })
const several = <Item>(count: number, item: Item): Item[] => Array.from({ length: count }, () => item)

const TOO_BIG = '이미지가 너무 커서 뺐어요 · 한 메시지에 담을 수 있는 크기를 넘었어요'
const FILE_TOO_BIG = '파일이 너무 커서 뺐어요 · 한 메시지에 약 3.5MB까지 보낼 수 있어요'

// The last row shows a shared limit of 5,000,000 characters: 3e6 + 2e6 fits, one more does not. In
// the fourth row the second image would make 6e6 and is dropped, but the third still fits.
test.each([
  ['all', several(10, image(1)), several(10, file(1)), 0, [10, 10, null]],
  ['ten pictures', several(11, image(1)), [], 0, [10, 0, '이미지는 한 번에 10장까지예요']],
  ['no huge picture', [image(3_500_001)], [], 0, [0, 0, TOO_BIG]],
  ['a later one that is small', [image(3e6), image(3e6), image(2e6)], [], 0, [2, 0, TOO_BIG]],
  ['files beside uploads', [], several(9, file(1)), 2, [0, 8, '파일은 한 번에 10개까지예요']],
  ['what the pictures leave room for', [image(3e6)], [file(2e6 + 1), file(2e6)], 0, [1, 1, FILE_TOO_BIG]],
])('a message keeps %s', (_, images, files, uploaded, expected) => {
  const kept = fit({ images, files }, uploaded)
  expect([kept.images.length, kept.files.length, kept.error]).toEqual(expected)
})
