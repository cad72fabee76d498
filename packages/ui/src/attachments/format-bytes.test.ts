/*
 * Checks `formatBytes` around its unit borders: 1,048,575 bytes still count as KB and round to
 * 1024.
 */
import { expect, test } from 'vitest'
import { formatBytes } from './format-bytes'

test('sizes read short', () => {
  const sizes = [0, 1023, 1536, 10_240, 1_048_575, 2_621_440].map(formatBytes)
  expect(sizes).toEqual(['0 B', '1023 B', '1.5 KB', '10 KB', '1024 KB', '2.5 MB'])
})
