/*
 * Holds the picture parsers to their exact limits: one picture yields null when invalid, while a
 * list throws if it is empty, too long or contains an invalid picture.
 */
import { expect, test } from 'vitest'
import { parseRoomImage, parseRoomImages } from './room-image'

const image = { type: 'image/webp', data: 'AAAA', w: 4096, h: 1 }

test('a room picture is taken only in the form that every reader can show', () => {
  // 1,200,000 Base64 characters decode to 900,000 bytes, exactly ROOM_IMAGE_BYTES; the last wrong
  // case adds one group of four.
  const largest = { ...image, data: 'A'.repeat(1_200_000) }
  expect(parseRoomImage(largest)).toEqual(largest)
  const wrong = [
    null,
    { ...image, type: 'image/gif' },
    { ...image, w: 4097 },
    { ...image, h: 0.5 },
    { ...image, data: '' },
    { ...image, data: 'AAAAA' },
    { ...image, data: 'A===' },
    { ...image, data: 'AA-_' },
    { ...image, data: 'A'.repeat(1_200_004) },
  ]
  for (const value of wrong) expect(parseRoomImage(value)).toBeNull()
})

test('one wrong picture refuses them all', () => {
  expect(parseRoomImages(undefined)).toBeNull()
  expect(parseRoomImages([image, image])).toHaveLength(2)
  for (const value of [[], 'x', [image, {}], Array.from({ length: 5 }, () => image)]) {
    expect(() => parseRoomImages(value)).toThrow('bad_images')
  }
})
