import { expect, test } from 'vitest'
import type { MediaBytes } from '../flow/media-bytes'
import type { VideoMode } from '../flow/model-adapter'
import { checkParams } from './check-params'
import { FLOW_MODELS, modelById } from './model-list'

const modelOf = (id: string) => {
  const model = modelById(id, FLOW_MODELS)
  if (!model) throw new Error(`no model ${id}`)
  return model
}

const completeParams = (id: string, given: Record<string, unknown>) => {
  const params = checkParams(modelOf(id).params, given)
  if (typeof params === 'string') throw new Error(params)
  return params
}

const PICTURE: MediaBytes = { mediaType: 'image/png', data: new Uint8Array() }
const pictures = (count: number) => Array.from({ length: count }, () => PICTURE)

test('every model with its price for one request with default parameters', () => {
  const prices = FLOW_MODELS.map((model) => [
    model.id,
    model.estimate({ prompt: '', images: [], params: completeParams(model.id, {}) }),
  ])
  expect(prices).toEqual([
    ['openai/gpt-image-2.5-flare', 0.01317],
    ['openai/gpt-image-2.5-sunburst', 0.01317],
    ['openai/gpt-image-2', 0.053],
    ['openai/gpt-image-1-mini', 0.011],
    ['google/gemini-nano-banana-2.1', 0.0336],
    ['google/gemini-3.1-flash-image', 0.067],
    ['google/gemini-3-pro-image', 0.134],
    ['google/gemini-2.5-flash-image', 0.039],
    ['google/gemini-omni-1.1-flash', 1.0136],
    ['byteplus/dreamina-seedance-2-0-260128', 0.756],
    ['byteplus/seedance-1-0-pro-250528', 0.27],
    ['kling/kling-v3', 0.84],
    ['fal/wan-2.2', 0.405],
    ['fal/kling-o3-edit', 2.52],
    ['fal/mmaudio-v2', 0.008],
    ['google/gemini-3.8-flash-tts', 0.03405],
    ['google/lyria-3.5', 0.08],
    ['google/lyria-3-clip-preview', 0.04],
    ['fal/minimax-speech-2.6-hd', 0.03],
    ['fal/elevenlabs-sound-effects-v2', 0.01],
    ['fal/elevenlabs-music', 0.6],
  ])
})

test.each([
  ['openai/gpt-image-2.5-flare', { quality: 'high', size: '1536x1024', n: 2 }, 1, 0.17004],
  ['openai/gpt-image-2.5-flare', { quality: 'max' }, 0, 0.21072],
  ['openai/gpt-image-2', { quality: 'auto' }, 0, 0.211],
  ['openai/gpt-image-1-mini', { quality: 'low', size: '1536x1024' }, 0, 0.006],
  ['google/gemini-3-pro-image', { n: 2, image_size: '2K' }, 3, 0.28],
  ['google/gemini-3.1-flash-image', { image_size: '4K' }, 0, 0.151],
])('%s with %o and %i pictures', (id, params, count, usd) => {
  const request = { prompt: '', images: pictures(count), params: completeParams(id, params) }
  expect(modelOf(id).estimate(request)).toBe(usd)
})

test.each<[string, object, VideoMode, number | undefined, number]>([
  ['byteplus/dreamina-seedance-2-0-260128', { resolution: '1080p', duration: 15 }, 'text', undefined, 5.103],
  // Half tokens and half millionths of a dollar are rounded up.
  ['byteplus/seedance-1-0-pro-250528', { resolution: '480p', duration: 3 }, 'image', undefined, 0.072058],
  ['kling/kling-v3', { mode: 'pro', duration: '10' }, 'text', undefined, 2.24],
  ['fal/wan-2.2', { resolution: '480p', num_frames: 17 }, 'text', undefined, 0.0425],
  ['fal/kling-o3-edit', {}, 'edit', 2, 0.504],
  ['fal/kling-o3-edit', {}, 'edit', 7.5, 1.26],
  ['fal/kling-o3-edit', {}, 'edit', 60, 2.52],
  ['fal/kling-o3-edit', {}, 'edit', 0, 2.52], // a fragmented clip reports this length
])('%s with %o in mode "%s" and a clip of %s s', (id, params, mode, inputSeconds, usd) => {
  expect(modelOf(id).video?.estimate(completeParams(id, { ...params }), mode, { inputSeconds })).toBe(usd)
})

test.each([
  ['google/gemini-3.8-flash-tts', {}, '!', 0.000451],
  ['google/gemini-3.8-flash-tts', {}, 'x'.repeat(5000), 0.5675],
  ['fal/minimax-speech-2.6-hd', {}, 'x'.repeat(5000), 0.5],
  ['fal/minimax-speech-2.6-hd', {}, '🍞'.repeat(1000), 0.1], // charged by code points, not by UTF-16 units
  ['fal/elevenlabs-music', { seconds: 61 }, '', 1.2],
  ['fal/elevenlabs-music', { seconds: 600 }, '', 6],
])('%s with %o', (id, params, text, usd) => {
  expect(modelOf(id).audio?.estimate(completeParams(id, { ...params }), text)).toBe(usd)
})
