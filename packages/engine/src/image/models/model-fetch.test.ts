import { createServer, type RequestListener } from 'node:http'
import { text } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import { startImageProviders } from '@pelmoria/stand-ins/image-providers'
import { listen } from '@pelmoria/stand-ins/listen'
import { expect, onTestFinished, test, vi } from 'vitest'
import { isAnswerLost } from '../flow/answer-lost'
import { fetchMedia } from '../jobs/download'
import { checkParams } from './check-params'
import { fetchThrough, modelFetch } from './model-fetch'
import { modelById } from './model-list'
import { VIDEO_MODELS } from './video-models'

const serve = async (answer: RequestListener): Promise<string> => {
  const server = createServer(answer)
  onTestFinished(() => void server.close().closeAllConnections())
  return listen(server)
}

test('waits for an answer that comes after the limit of the platform', async () => {
  const url = await serve(async (_, response) => {
    await delay(2500)
    response.end('late')
  })
  // Shortens the limit of five minutes after which Node's `fetch` gives up.
  const GLOBAL = Symbol.for('undici.globalDispatcher.1')
  await fetch(await serve((_, response) => response.end())) // the first call creates the dispatcher
  const dispatchers = globalThis as unknown as Record<symbol, { constructor: new (options: object) => never }>
  const usual = dispatchers[GLOBAL]
  if (!usual) throw new Error('the platform has another client')
  dispatchers[GLOBAL] = new usual.constructor({ headersTimeout: 500 })
  onTestFinished(() => {
    dispatchers[GLOBAL] = usual
  })

  const [platform, ours] = await Promise.allSettled([
    fetch(url),
    modelFetch(url).then((answer) => answer.text()),
  ])
  expect(platform).toMatchObject({ reason: { cause: { code: 'UND_ERR_HEADERS_TIMEOUT' } } })
  expect(ours).toEqual({ status: 'fulfilled', value: 'late' })
})

test('sends a form, and gives status, headers and body as they come', async () => {
  const url = await serve(async (request, response) => {
    const { headers, method } = request
    const form = new Response(await text(request), {
      headers: { 'content-type': headers['content-type'] ?? '' },
    })
    const { prompt, picture } = Object.fromEntries(await form.formData())
    const seen = {
      method,
      prompt,
      picture: picture instanceof File && [picture.name, picture.type, picture.size],
    }
    response.writeHead(400, { 'x-seen': 'yes' }).end(JSON.stringify(seen))
  })
  const body = new FormData()
  body.append('prompt', '빵집')
  body.append('picture', new Blob(['abc'], { type: 'image/png' }), 'a.png')
  const answer = await modelFetch(url, { method: 'POST', body })
  expect([answer.status, answer.headers.get('x-seen')]).toEqual([400, 'yes'])
  expect(await answer.json()).toEqual({ method: 'POST', prompt: '빵집', picture: ['a.png', 'image/png', 3] })
})

test('follows no redirect', async () => {
  const asked = vi.fn()
  const url = await serve((request, response) => {
    asked(request.url)
    response.writeHead(302, { location: '/elsewhere' }).end()
  })
  const answer = await modelFetch(url, { headers: { 'x-goog-api-key': 'k' }, redirect: 'manual' })
  expect([answer.status, answer.headers.get('location')]).toEqual([302, '/elsewhere'])
  expect(asked.mock.calls).toEqual([['/']])
})

test('ends with the reason of its signal, before the answer and within it', async () => {
  const url = await serve((request, response) => void (request.url === '/begun' && response.write('first')))
  const stop = new AbortController()
  const waiting = modelFetch(url, { signal: stop.signal })
  const begun = await modelFetch(`${url}/begun`, { signal: stop.signal })
  const reading = begun.text()
  const reason = new Error('stopped')
  stop.abort(reason)
  await expect(waiting).rejects.toBe(reason)
  await expect(reading).rejects.toBe(reason)
  await expect(modelFetch(url, { signal: stop.signal })).rejects.toBe(reason)
})

test('tells a request that may have been carried out from one that was never sent', async () => {
  const url = await serve(async (request, response) => {
    await text(request)
    const status = Number(request.url?.slice(1))
    if (!status) return void response.destroy()
    response.writeHead(status, { 'content-length': 10 }).write('half', () => response.destroy())
  })
  const request = { method: 'POST', body: 'a picture' }
  const isLost = (url: string) =>
    modelFetch(url, request).then((answer) => answer.text().then(() => undefined, isAnswerLost), isAnswerLost)
  expect(await isLost(url)).toBe(true)
  expect(await isLost(`${url}/200`)).toBe(true)
  expect(await isLost(`${url}/402`)).toBe(false)
  expect(await isLost('http://127.0.0.1:1')).toBe(false)
})

test('an answer that nobody reads is given up with its connection', async () => {
  const closed = vi.fn()
  const url = await serve((request, response) => {
    request.socket.on('close', closed)
    response.write(Buffer.alloc(4 * 1024 * 1024)) // more than fits into the socket buffers
  })
  const answer = await modelFetch(url)
  await answer.body?.cancel()
  await vi.waitFor(() => expect(closed).toHaveBeenCalled())
})

test('a status that no answer can have fails its request and nothing else', async () => {
  const url = await serve((_, response) => response.writeHead(999).end())
  await expect(modelFetch(url)).rejects.toThrow()
})

test('in development one stand-in serves all hosts', async () => {
  const providers = await startImageProviders()
  onTestFinished(providers.close)
  const context = { key: 'k', fetch: fetchThrough(providers.url), signal: new AbortController().signal }
  const { video, params } = modelById('fal/wan-2.2', VIDEO_MODELS) ?? {}
  const complete = checkParams(params ?? {}, { resolution: '480p', num_frames: 17 })
  if (!video || typeof complete !== 'object') throw new Error('no model')
  const job = await video.submit({ mode: 'text', prompt: '빵', images: [], params: complete }, context)
  await video.poll(job, context)
  await video.poll(job, context)
  const seen = await video.poll(job, context)
  const [made] = seen.state === 'done' ? seen.clips : []
  if (!made || !('url' in made)) throw new Error('no clip')
  expect(await fetchMedia(made, context)).toMatchObject({ mediaType: 'video/mp4' })
  await expect(fetchMedia({ url: 'http://127.0.0.1/clip' }, context)).rejects.toThrow()
})
