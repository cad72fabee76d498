import { expect, test } from 'vitest'
import { contextSize } from './context-size'

test.each([
  [999, '999'],
  [1500, '2K'],
  [999_999, '1000K'],
  [2_340_000, '2.3M'],
])('%i tokens are shown as %s', (tokens, size) => {
  expect(contextSize(tokens)).toBe(size)
})
