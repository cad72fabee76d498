/*
 * Pins `sizeText` at its floor of 1MB and in each of its three units.
 */
import { expect, test } from 'vitest'
import { sizeText } from './bytes'

const MB = 1024 ** 2

test.each([
  [100 * 1024, '1MB'],
  [1023 * MB, '1023MB'],
  [1536 * MB, '1.5GB'],
  [2 * MB * MB, '2.0TB'],
])('%d bytes are written as %s', (size, text) => {
  expect(sizeText(size)).toBe(text)
})
