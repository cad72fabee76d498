/*
 * Checks which form the content takes: a plain string without pictures, otherwise a list of
 * blocks.
 */
import { expect, test } from 'vitest'
import { userMessage } from './user-message'

test('pictures come before the words, which may be missing', () => {
  const picture = { mediaType: 'image/png', data: 'AAAA' }
  const block = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } }
  const contentOf = (...message: Parameters<typeof userMessage>) => userMessage(...message).message.content
  expect(contentOf('Hi')).toBe('Hi')
  expect(contentOf('Hi', [picture])).toEqual([block, { type: 'text', text: 'Hi' }])
  // Empty words add no text block, so the picture stands alone.
  expect(contentOf('', [picture])).toEqual([block])
})
