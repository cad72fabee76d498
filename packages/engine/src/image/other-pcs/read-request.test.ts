/*
 * Checks `readRequest` with one valid request and a table of variants. `request` builds the valid
 * record, and each row replaces one top-level field of it, so a refusal can only come from that
 * field.
 */
import { expect, test } from 'vitest'
import { PIXEL } from '../../../testing/pixel'
import { readRequest } from './read-request'

const WANT = { job: 'job-1', from: 'pc-a', to: 'pc-b' }
const PICTURE = { type: 'image', ...PIXEL }

/**
 * The defaults sit exactly on the limits, a text of 32,000 characters and 16 pictures, so the
 * first test also proves that both limits are inclusive.
 */
const request = (change: object = {}): object => ({
  ...{ v: 1, ...WANT, force: false, graph: 'ad', by: 'ai', estimateUsd: 0.1 },
  node: { id: 'cup', kind: 'generate', params: {}, model: 'openai/x' },
  inputs: { prompt: [{ type: 'text', text: 'x'.repeat(32_000) }], image: Array(16).fill(PICTURE) },
  ...change,
})

test('a request is read whole, with its media decoded', () => {
  const read = readRequest(request(), WANT)
  expect(read).toMatchObject({ node: { id: 'cup' }, by: 'ai', inputs: { prompt: [{ type: 'text' }] } })
  expect(read?.inputs.image?.[15]).toEqual({
    mediaType: 'image/png',
    data: Buffer.from(PIXEL.data, 'base64'),
  })
})

// The 17th file is spread over two ports, 9 and 8. Neither port exceeds 16 alone, which shows that
// the limit holds for the whole request.
test.each<[string, object]>([
  ['another version', { v: 2 }],
  ['another job', { job: 'job-2' }],
  ['another sender', { from: 'pc-c' }],
  ['another target', { to: 'pc-a' }],
  ['a node without a kind', { node: { id: 'cup' } }],
  ['parameters that are a list', { node: { id: 'cup', kind: 'generate', params: [] } }],
  ['inputs that are a list', { inputs: [] }],
  ['a text that is too long', { inputs: { prompt: [{ type: 'text', text: 'x'.repeat(32_001) }] } }],
  ['a 17th file', { inputs: { image: Array(9).fill(PICTURE), mask: Array(8).fill(PICTURE) } }],
  ['a picture that says it is a clip', { inputs: { video: [{ ...PICTURE, type: 'video' }] } }],
  ['a PNG that says it is a JPEG', { inputs: { image: [{ ...PICTURE, mediaType: 'image/jpeg' }] } }],
  ['an unknown value', { inputs: { image: [{ ...PICTURE, type: 'file' }] } }],
  ['an unknown author', { by: 'cron' }],
  ['no price', { estimateUsd: null }],
])('a request with %s is refused', (_, change) => {
  expect(readRequest(request(change), WANT)).toBeUndefined()
})
