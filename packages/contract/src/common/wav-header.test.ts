/*
 * Compares all 44 bytes as hex, one string per chunk.
 */
import { expect, test } from 'vitest'
import { wavHeader } from './wav-header'

test('the header names the size, the rate and the channels', () => {
  const bytes = Array.from(wavHeader(4, 24_000, 2), (byte) => byte.toString(16).padStart(2, '0'))
  // Numbers are little-endian: 24,000 × 2 × 2 = 96,000 becomes 00770100.
  const chunks = [
    '524946462800000057415645',
    '666d74201000000001000200c05d00000077010004001000',
    '6461746104000000',
  ]
  expect(bytes.join('')).toBe(chunks.join(''))
})
