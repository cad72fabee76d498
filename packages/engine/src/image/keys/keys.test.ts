/*
 * Tests the price margin, the hiding of keys in error texts and the message made from a failed
 * response.
 */
import { expect, test } from 'vitest'
import { failure } from './failure'
import { withMarginUsd } from './payment'
import { scrub } from './scrub'

test('the margin is rounded up to a whole millionth', () => {
  // 3 millionths with 5 percent are 3.15 and become 4, while 11,000 give exactly 11,550 and must
  // not be raised.
  expect([0, 0.04, 0.011, 0.000003].map(withMarginUsd)).toEqual([0, 0.042, 0.01155, 0.000004])
})

test.each([
  ['the key of the call', 'bad key ak:s+3 (ak:s+3)', 'bad key *** (***)'],
  ['the parts of the key', 'no account ak, signed with s+3', 'no account ***, signed with ***'],
  ['a secret key', 'Incorrect API key provided: sk-proj-Ab_12345.', 'Incorrect API key provided: ***.'],
  ['a Google key', `key=AIza${'x'.repeat(20)}&alt`, 'key=***&alt'],
  ['a token', 'Bearer eyJhbGciOiJI.eyJpc3MiOiJh.c2lnbmF0dXJl!', 'Bearer ***!'],
  ['nothing in ordinary words', 'the disk-management task-force', 'the disk-management task-force'],
])('hides %s', (_, given, shown) => expect(scrub(given, 'ak:s+3')).toBe(shown))

test('a key across the cut leaves no beginning behind', () => {
  // Of 400 characters, 395 are filler, 3 the stars and 2 the rest. Cut before hiding, the text
  // would end in `secre`, which no longer matches the key.
  expect(scrub(`${'x'.repeat(395)}secret-key and more`, 'secret-key')).toBe(`${'x'.repeat(395)}*** a`)
})

test.each([
  [401, '{"error":{"message":"bad k-1"}}', 'OpenAI: 키가 맞지 않거나 권한이 없어요 · bad ***'],
  [429, '', 'OpenAI: 요청이 많거나 한도에 닿았어요'],
  [500, '<b>oops</b>', 'OpenAI: HTTP 500 · <b>oops</b>'],
])('a failed answer with status %i', async (status, body, message) => {
  expect((await failure('OpenAI', new Response(body, { status }), 'k-1')).message).toBe(message)
})
