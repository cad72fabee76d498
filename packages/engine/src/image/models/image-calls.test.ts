import { createImageProviders } from '@pelmoria/stand-ins/image-providers'
import { PNG } from 'pngjs'
import { expect, test } from 'vitest'
import type { ModelFetch, ModelRequest } from '../flow/model-adapter'
import { PaidFailure } from '../flow/paid-failure'
import { checkParams } from './check-params'
import { imagesIn } from './media-in-answers'
import { modelById } from './model-list'

const KEY = 'k-123'
const GIF = Buffer.from('GIF89a')
const PICTURE = { mediaType: 'image/png', data: PNG.sync.write(new PNG({ width: 4, height: 4 })) }

const setUp = (id: string, request: Partial<ModelRequest> = {}) => {
  const providers = createImageProviders()
  const stop = new AbortController()
  const model = modelById(id)
  const params = model && checkParams(model.params, request.params ?? {})
  if (!model || typeof params !== 'object') throw new Error(String(params))
  const call = (fetch: ModelFetch = providers.fetch) =>
    model.call(
      { prompt: '동네 빵집', images: [], ...request, params },
      { key: KEY, fetch, signal: stop.signal },
    )
  return { ...providers, stop, call }
}

const sizeOf = ({ data }: { data: Uint8Array }) => {
  const { width, height } = PNG.sync.read(Buffer.from(data))
  return `${width}x${height}`
}

test('OpenAI makes pictures', async () => {
  const { call, requests } = setUp('openai/gpt-image-2', { params: { n: 2, size: '1536x1024' } })
  const { images, costUsd } = await call()
  expect([images.map(sizeOf), costUsd]).toEqual([['1536x1024', '1536x1024'], 0.082])
  expect(requests).toMatchObject([{ url: { pathname: '/v1/images/generations' }, key: KEY }])
  expect(requests[0]?.body).toEqual({
    model: 'gpt-image-2',
    prompt: '동네 빵집',
    n: 2,
    size: '1536x1024',
    quality: 'medium',
    background: 'auto',
    output_format: 'png',
  })
})

test('OpenAI changes pictures, with a mask', async () => {
  const jpeg = { ...PICTURE, mediaType: 'image/jpeg' }
  const { call, requests } = setUp('openai/gpt-image-2.5-flare', { images: [PICTURE, jpeg], mask: PICTURE })
  expect((await call()).costUsd).toBe(0.03717)
  const form = [...(requests[0]?.form ?? [])].map(([name, value]) => [
    name,
    value instanceof File ? `${value.name} ${value.type} ${value.size}` : value,
  ])
  const { length } = PICTURE.data
  expect(form).toEqual([
    ['model', 'gpt-image-2.5-flare'],
    ['prompt', '동네 빵집'],
    ['image[]', `input-0.png image/png ${length}`],
    ['image[]', `input-1.jpeg image/jpeg ${length}`],
    ['mask', `mask.png image/png ${length}`],
    ['n', '1'],
    ['size', '1024x1024'],
    ['quality', 'medium'],
    ['background', 'auto'],
  ])
})

test('an answer without a picture that can be used is an error, and is booked', async () => {
  const { call, switches } = setUp('openai/gpt-image-1-mini')
  switches.picture = GIF
  await expect(call()).rejects.toEqual(new PaidFailure('OpenAI: 이미지 없이 답했어요', 0.011))
})

test.each(['openai/gpt-image-2', 'google/gemini-3-pro-image'])(
  '%s: a refused key is not repeated',
  async (id) => {
    const { call, switches } = setUp(id)
    switches.submitStatuses = [401]
    await expect(call()).rejects.toThrow(
      /: 키가 맞지 않거나 권한이 없어요 · Incorrect API key provided: \*\*\*$/,
    )
  },
)

test.each([[], [PICTURE]])('no redirect takes the key or the pictures elsewhere', async (...images) => {
  for (const id of ['openai/gpt-image-2', 'google/gemini-3-pro-image']) {
    const { call, switches, requests } = setUp(id, { images })
    switches.redirect = 'https://elsewhere.example'
    await expect(call()).rejects.toThrow('HTTP 302')
    expect(requests).toHaveLength(1)
  }
})

test('Google makes one picture with each request', async () => {
  const request = { images: [PICTURE], params: { n: 2, aspect_ratio: '16:9' } }
  const { call, requests } = setUp('google/gemini-3-pro-image', request)
  const { images, costUsd } = await call()
  expect([images.map(sizeOf), costUsd]).toEqual([['1360x768', '1360x768'], 0.272])
  expect(requests).toHaveLength(2)
  expect(requests[1]?.headers.get('x-goog-api-key')).toBe(KEY)
  expect(requests[1]?.body).toEqual({
    model: 'gemini-3-pro-image',
    input: [
      { type: 'text', text: '동네 빵집' },
      { type: 'image', mime_type: 'image/png', data: PICTURE.data.toString('base64') },
    ],
    response_format: { type: 'image', aspect_ratio: '16:9', image_size: '1K' },
  })
})

test('what Google made before a failure is kept, and only that is paid', async () => {
  const { call, switches } = setUp('google/gemini-3-pro-image', { images: [PICTURE], params: { n: 3 } })
  switches.submitStatuses = [200, 500]
  expect(await call()).toMatchObject({ images: [{ mediaType: 'image/png' }], costUsd: 0.136 })
  switches.submitStatuses = [500]
  await expect(call()).rejects.toThrow('Google: HTTP 500')
})

test('a stop after the first picture of Google books that picture', async () => {
  const { call, fetch, stop, requests } = setUp('google/gemini-2.5-flash-image', { params: { n: 2 } })
  const stopAtSecond: ModelFetch = (url, init) => {
    if (requests.length === 1) stop.abort(new Error('stopped'))
    return fetch(url, init)
  }
  await expect(call(stopAtSecond)).rejects.toEqual(new PaidFailure('stopped', 0.039))
})

test('pictures are found in an answer of Google', () => {
  const [first, second] = ['a', 'b'].map((end) => Buffer.from(`\x89PNG\r\n\x1a\n${end}`, 'latin1'))
  const data = first?.toString('base64')
  const other = second?.toString('base64')
  const nested = (depth: number): unknown =>
    depth === 0 ? { type: 'image', data } : { in: nested(depth - 1) }
  const found = (answer: unknown) => imagesIn(answer).map((image) => image.data)

  expect(found({ steps: [{ inlineData: { data }, inline_data: { data } }] })).toEqual([first])
  expect(found([{ type: 'image', data, more: { type: 'image', data: other } }])).toEqual([first, second])
  expect(found({ input: [{ type: 'image', data }], data: { type: 'image', data }, type: 'image' })).toEqual(
    [],
  )
  expect(found({ type: 'image', data: GIF.toString('base64') })).toEqual([])
  expect([found(nested(12)), found(nested(13))]).toEqual([[first], []])
})
