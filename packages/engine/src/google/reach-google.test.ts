/*
 * Checks the time limit and the block page detection of reachGoogle with a fake fetch, so no
 * request leaves the machine.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { LINE_BLOCKED } from '../core'
import { reachGoogle } from './reach-google'
import { GOOGLE_COPY } from './texts'

afterEach(() => void vi.useRealTimers())

test('a server that stays silent counts as out of reach, but an answer that has begun is not cut off', async () => {
  vi.useFakeTimers()
  const signals: AbortSignal[] = []
  const send = reachGoogle((url, init) => {
    const signal = init?.signal as AbortSignal
    signals.push(signal)
    if (url === 'quick') return Promise.resolve(new Response('{}'))
    // Settles only when the signal aborts, like a server that never answers.
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  })
  await send('quick')
  const bodies = [undefined, new URLSearchParams()]
  // The expectations are attached before the clock moves, otherwise the rejections would occur
  // with no handler. No body and a form are the two cases with a time limit.
  const silent = Promise.all(
    bodies.map((body) => expect(send('silent', { body })).rejects.toThrow(GOOGLE_COPY.unreachable)),
  )
  await vi.advanceTimersByTimeAsync(30_000)
  await silent
  // The quick request's timer was cleared when its answer came, so its signal stays unaborted even
  // after 30 seconds.
  expect(signals.map(({ aborted }) => aborted)).toEqual([false, true, true])
})

test("a page of the company's network is no answer of Google, but a file may be one", async () => {
  const send = reachGoogle(async () => new Response('<html>', { headers: { 'content-type': 'text/html' } }))
  await expect(send('https://oauth2.googleapis.com/token')).rejects.toThrow(LINE_BLOCKED)
  // The same HTML answer passes here only because alt=media marks the download of a file.
  expect(await (await send('https://www.googleapis.com/drive/v3/files/a?alt=media')).text()).toBe('<html>')
})
