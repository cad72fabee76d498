/*
 * Checks which addresses a clip may be loaded from and how fetchMedia treats redirects, failed
 * answers, wrong media and oversized bodies. No network is involved: a fake fetch looks up each
 * address in a table and records the key sent with it. Limits and messages come from the code
 * under test, so the expectations follow when those change.
 */
import { describe, expect, test } from 'vitest'
import { DOWNLOAD_MAX_BYTES, fetchMedia } from './download'
import { safeDownloadUrl } from './safe-download-url'
import { JOB_COPY } from './texts'

const MP4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
const signal = new AbortController().signal

test.each([
  ['https://clips.example/a.mp4', true],
  ['https://clips.example:8443/a', true],
  ['https://clips.example./a', true],
  ['http://clips.example/a', false],
  ['https://me@clips.example/a', false],
  ['https://localhost/a', false],
  ['https://localhost./a', false],
  ['https://api.LOCALHOST./a', false],
  ['https://nas.local/a', false],
  ['https://nas.local../a', false],
  ['https://metadata.google.internal/a', false],
  ['https://10.0.0.1/a', false],
  ['https://0x7f.1./a', false],
  ['https://[::1]/a', false],
  ['https://intranet/a', false],
  ['clips.example/a', false],
])('%s may be fetched: %s', (url, safe) => expect(safeDownloadUrl(url) !== null).toBe(safe))

describe('a download', () => {
  /** Answers by address and records which key was sent. */
  const web = (answers: Record<string, () => Response>) => {
    const asked: [url: string, key: string | null][] = []
    const fetch = async (url: string, init?: RequestInit) => {
      // With automatic redirects, fetch would follow the hop itself, and neither the address check
      // nor the choice of headers would run for the new host.
      expect(init?.redirect).toBe('manual')
      asked.push([url, new Headers(init?.headers).get('x-key')])
      // Answers are functions because a Response body can be consumed only once, and a redirect
      // loop asks for the same address repeatedly.
      return answers[url]?.() ?? new Response(null, { status: 404 })
    }
    return { asked, fetch }
  }
  const redirectTo = (location: string) => () => new Response(null, { status: 302, headers: { location } })
  const headers = (url: string) => (url.startsWith('https://api.example/') ? { 'x-key': 'k' } : undefined)

  // The first hop is relative and resolves against api.example, so the key goes along; the second
  // changes host and gets none. The .mov ending has no say in the type, which is read from the
  // bytes.
  test('follows redirects without taking the key to another host', async () => {
    const { asked, fetch } = web({
      'https://api.example/clip': redirectTo('/v2/clip'),
      'https://api.example/v2/clip': redirectTo('https://cdn.example/a.mov'),
      'https://cdn.example/a.mov': () => new Response(MP4),
    })
    const clip = await fetchMedia({ url: 'https://api.example/clip' }, { fetch, signal, headers })
    expect(clip).toEqual({ mediaType: 'video/mp4', data: MP4 })
    expect(asked).toEqual([
      ['https://api.example/clip', 'k'],
      ['https://api.example/v2/clip', 'k'],
      ['https://cdn.example/a.mov', null],
    ])
  })

  // The endless case makes six requests, the first plus five redirects. The last 302 is then
  // returned as the answer, and since it is not ok, its status ends up in the message.
  test.each([
    ['a redirect into this PC', redirectTo('http://127.0.0.1/clip'), JOB_COPY.badUrl],
    ['endless redirects', redirectTo('https://api.example/clip'), `${JOB_COPY.badUrl} (HTTP 302)`],
    ['a failed answer', () => new Response('no', { status: 410 }), `${JOB_COPY.badUrl} (HTTP 410)`],
    ['a sound for a clip', () => new Response('ID3....'), JOB_COPY.notVideo],
    [
      'a declared length over the limit',
      () => new Response(MP4, { headers: { 'content-length': `${DOWNLOAD_MAX_BYTES + 1}` } }),
      JOB_COPY.tooBig,
    ],
  ])('refuses %s', async (_, answer, message) => {
    const { fetch } = web({ 'https://api.example/clip': answer })
    await expect(fetchMedia({ url: 'https://api.example/clip' }, { fetch, signal })).rejects.toThrow(message)
  })

  test('stops reading a body that grows over the limit', async () => {
    // Eight pieces of 64 MiB are exactly the 512 MiB limit, so the ninth goes over it. The bound
    // of 12 leaves some slack for pieces the stream pulls ahead of the reader.
    const piece = new Uint8Array(64 * 1024 * 1024)
    let sent = 0
    const body = new ReadableStream({
      pull: (stream) => {
        sent += 1
        stream.enqueue(piece)
      },
    })
    const { fetch } = web({ 'https://api.example/clip': () => new Response(body) })
    await expect(fetchMedia({ url: 'https://api.example/clip' }, { fetch, signal })).rejects.toThrow(
      JOB_COPY.tooBig,
    )
    expect(sent).toBeLessThan(12)
  })
})
