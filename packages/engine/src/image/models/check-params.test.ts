import { expect, test } from 'vitest'
import { checkParams } from './check-params'
import { modelById } from './model-list'

const flare = modelById('openai/gpt-image-2.5-flare')?.params ?? {}
const DEFAULTS = { size: '1024x1024', quality: 'medium', n: 1, background: 'auto' }
const OLD = modelById('google/gemini-2.5-flash-image')?.params ?? {}

test.each([
  ['fills in defaults', {}, DEFAULTS],
  ['takes an empty or missing value as the default', { quality: '', size: null }, DEFAULTS],
  [
    'keeps what fits, in the order of the model',
    { n: 4, size: '1024x1536' },
    { ...DEFAULTS, size: '1024x1536', n: 4 },
  ],
  ['refuses a number out of bounds', { n: 0 }, 'param "n" must be an integer 1–4'],
  ['refuses a number in a text', { n: '2' }, 'param "n" must be an integer 1–4'],
  [
    'refuses a word that is none of the values',
    { size: '512x512' },
    'param "size" must be one of 1024x1024, 1536x1024, 1024x1536',
  ],
  ['refuses a stray name', { prompt: 'x' }, 'unknown param "prompt" (allowed: size, quality, n, background)'],
  [
    'knows no inherited names',
    { constructor: 'x' },
    'unknown param "constructor" (allowed: size, quality, n, background)',
  ],
])('%s', (_, params, result) => expect(checkParams(flare, params)).toEqual(result))

test('names beside those of the model are allowed and left out', () => {
  expect(checkParams(flare, { prompt: 'x' }, ['prompt'])).toEqual(DEFAULTS)
  expect(checkParams({}, { size: 'x' }, ['prompt'])).toBe('unknown param "size" (allowed: none)')
  expect(checkParams(OLD, { image_size: '2K' })).toBe('unknown param "image_size" (allowed: aspect_ratio, n)')
})
