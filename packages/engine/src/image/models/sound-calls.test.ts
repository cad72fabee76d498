import { createImageProviders } from '@pelmoria/stand-ins/image-providers'
import { afterEach, expect, test, vi } from 'vitest'
import type { CallContext, SoundMode } from '../flow/model-adapter'
import { AUDIO_MODELS } from './audio-models'
import { checkParams } from './check-params'
import { modelById } from './model-list'

const WAV = Buffer.from('RIFF....WAVE')

afterEach(() => vi.useRealTimers())

const setUp = (id: string, params: Record<string, unknown> = {}) => {
  const model = modelById(id, AUDIO_MODELS)
  const complete = model && checkParams(model.params, params)
  if (!model?.audio || typeof complete !== 'object') throw new Error(String(complete))
  const { audio } = model
  const [mode = 'speech' as SoundMode] = audio.modes
  const providers = createImageProviders()
  providers.switches.sound = WAV
  const stop = new AbortController()
  const sleep = vi.fn(async (_ms: number, signal: AbortSignal) => signal.throwIfAborted())
  const context: CallContext = { key: 'k', fetch: providers.fetch, signal: stop.signal, sleep }
  return {
    ...providers,
    context,
    stop,
    sleep,
    generate: (prompt = '안녕하세요') => audio.generate({ mode, prompt, params: complete }, context),
  }
}

const GOOGLE = '/v1beta/interactions'

test.each<[string, object, string, object, number?]>([
  [
    'google/gemini-3.8-flash-tts',
    { voice: 'Puck' },
    GOOGLE,
    {
      model: 'gemini-3.8-flash-tts',
      input: [{ type: 'user_input', content: [{ type: 'text', text: '안녕하세요' }] }],
      response_format: { type: 'audio' },
      generation_config: { speech_config: [{ voice: 'Puck' }] },
    },
  ],
  [
    'google/lyria-3-clip-preview',
    {},
    GOOGLE,
    { model: 'lyria-3-clip-preview', input: '안녕하세요', response_format: { type: 'audio' } },
    0.04,
  ],
  [
    'fal/minimax-speech-2.6-hd',
    { language: 'Korean' },
    '/fal-ai/minimax/speech-2.6-hd',
    { prompt: '안녕하세요', language_boost: 'Korean', output_format: 'url' },
  ],
  [
    'fal/elevenlabs-sound-effects-v2',
    {},
    '/fal-ai/elevenlabs/sound-effects/v2',
    { text: '안녕하세요', duration_seconds: 5 },
  ],
  [
    'fal/elevenlabs-music',
    { instrumental: 'yes' },
    '/fal-ai/elevenlabs/music',
    { prompt: '안녕하세요', music_length_ms: 30_000, force_instrumental: true },
  ],
])('%s makes a sound', async (id, params, path, body, costUsd) => {
  const { generate, requests, sleep } = setUp(id, { ...params })
  const clip =
    path === GOOGLE ? { mediaType: 'audio/wav', data: WAV } : { url: expect.stringMatching(/^https:/) }
  expect(await generate()).toEqual({ clips: [clip], costUsd })
  expect(requests[0]).toMatchObject({ url: { pathname: path }, key: 'k' })
  expect(requests[0]?.body).toEqual(body)
  expect(sleep.mock.calls.map(([ms]) => ms)).toEqual(path === GOOGLE ? [1500, 1500, 1500] : [1500, 1500])
})

test.each(['google/lyria-3.5', 'fal/elevenlabs-music'])(
  '%s: seven failed requests in a row lose nothing',
  async (id) => {
    const { generate, switches } = setUp(id)
    switches.pollStatuses = Array(7).fill(500)
    expect(await generate()).toMatchObject({ clips: [{}] })
    switches.pollStatuses = Array(8).fill(500)
    await expect(generate()).rejects.toThrow(/HTTP 500/)
  },
)

test('a sound that lies at Google is fetched with the key', async () => {
  const { generate, switches } = setUp('google/lyria-3.5')
  switches.soundAsUrl = true
  expect(await generate()).toEqual({ clips: [{ mediaType: 'audio/wav', data: WAV }], costUsd: 0.08 })
})

test('a redirect takes the key of Google to no other host', async () => {
  const { generate, context } = setUp('google/lyria-3.5')
  const files = 'https://generativelanguage.googleapis.com/v1beta/files'
  const redirects: Record<string, string> = {
    [`${files}/a`]: '/v1beta/files/b',
    [`${files}/b`]: 'https://cdn.example/c',
  }
  const asked: string[] = []
  context.fetch = async (url, init) => {
    asked.push(url)
    if (init?.method === 'POST') return Response.json({ outputs: [{ type: 'audio', uri: `${files}/a` }] })
    return new Response(null, { status: 302, headers: { location: redirects[url] ?? '' } })
  }
  expect((await generate()).clips).toEqual([{ url: 'https://cdn.example/c' }])
  expect(asked.slice(1)).toEqual([`${files}/a`, `${files}/b`])
})

test.each([
  [{ mime_type: 'audio/l16', sample_rate: 16_000, channels: 2 }, 16_000, 2],
  [{ mime_type: 'audio/L16;codec=pcm;rate=48000' }, 48_000, 1],
  [{ mime_type: 'audio/l16' }, 24_000, 1],
])(
  'speech that comes as bare samples (%j) gets the header that players need',
  async (form, rate, channels) => {
    const { generate, context } = setUp('google/gemini-3.8-flash-tts')
    const samples = Buffer.from([0xff, 0xff, 1, 0]) // these samples begin like an MP3 file
    const sound = { type: 'audio', data: samples.toString('base64'), ...form }
    context.fetch = async () => Response.json({ status: 'completed', steps: [sound] })
    const [clip] = (await generate()).clips
    if (!clip || 'url' in clip) throw new Error('no sound')
    const wav = Buffer.from(clip.data)
    expect([clip.mediaType, wav.readUInt32LE(24), wav.readUInt16LE(22)]).toEqual([
      'audio/wav',
      rate,
      channels,
    ])
    expect(wav.subarray(44)).toEqual(samples)
  },
)

test('of several sounds the last one counts, and an answer without any is an error', async () => {
  const { generate, context } = setUp('google/lyria-3.5')
  const sound = (text: string) => ({
    type: 'audio',
    mime_type: 'audio/x',
    data: Buffer.from(text).toString('base64'),
  })
  context.fetch = async () => Response.json({ status: 'completed', steps: [[sound('a')], sound('b')] })
  expect((await generate()).clips).toEqual([{ mediaType: 'audio/x', data: Buffer.from('b') }])
  context.fetch = async () => Response.json({ status: 'completed' })
  await expect(generate()).rejects.toThrow('Google: 소리 없이 끝났어요 (안전 필터에 걸렸을 수 있어요)')
  context.fetch = async () => Response.json({ status: 'failed', error: { message: 'bad words' } })
  await expect(generate()).rejects.toThrow('Google: 소리를 만들지 못했어요 · bad words')
})

test('fal is asked to call off what nobody waits for any more', async () => {
  const { generate, jobs, stop, sleep } = setUp('fal/elevenlabs-music')
  sleep.mockImplementation(async (_, signal) => {
    stop.abort(new Error('stopped'))
    signal.throwIfAborted()
  })
  await expect(generate()).rejects.toThrow('stopped')
  expect(jobs.open).toEqual([])
})

test('a stop while fal takes the job leaves no unknown job', async () => {
  const { generate, jobs, stop, switches, requests } = setUp('fal/elevenlabs-music')
  let release = () => {}
  switches.hold = new Promise<void>((resolve) => {
    release = resolve
  })
  const sound = generate()
  await expect.poll(() => jobs.open).toHaveLength(1)
  stop.abort()
  release()
  await expect(sound).rejects.toThrow()
  expect(jobs.open).toEqual([])
  expect(requests.map(({ method }) => method)).toEqual(['POST', 'PUT'])
})

test('after five minutes a sound is given up, and called off', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { generate, jobs, switches, sleep } = setUp('fal/elevenlabs-music')
  switches.rounds = Infinity
  sleep.mockImplementation(async () => void vi.setSystemTime(Date.now() + 60_000))
  await expect(generate()).rejects.toThrow('모델이 너무 오래 답하지 않았어요')
  expect(sleep).toHaveBeenCalledTimes(6)
  expect(jobs.open).toEqual([])
})
