import { expect, test } from 'vitest'
import { harmlessPaste } from './harmless-paste'

test.each([
  ['\x1b[200~a\x1b[201~\rb\x03\rc\td\r\x1b[201~', '\x1b[200~a[201~\rb\rc\td\r\x1b[201~'],
  ['\x1b[A', '\x1b[A'],
  ['\x03', '\x03'],
])('of %j, %j is sent', (data, sent) => {
  expect(harmlessPaste(data)).toBe(sent)
})
