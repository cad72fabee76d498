/*
 * Runs `uploadFile` against a fake engine that records its calls and can fail at a chosen one. The
 * recorded calls show where pieces start, what is repeated and when an upload is aborted.
 */
import { base64Bytes, type EngineClient } from '@pelmoria/contract'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { UploadCancelled, UploadUnsupported, uploadFile } from './upload-file'

// Node has no `FileReader`.
beforeAll(() => {
  // Calls `onload` at once, which works because `readBase64` sets its handlers before it starts
  // reading.
  class Reader {
    result = ''
    onload = () => {}
    readAsDataURL({ size }: Blob) {
      // Four letters stand for three bytes, so the length alone tells the engine below the size of
      // a piece.
      this.result = `data:;base64,${'A'.repeat(Math.ceil((size * 4) / 3))}`
      this.onload()
    }
  }
  vi.stubGlobal('FileReader', Reader)
})
afterAll(() => vi.unstubAllGlobals())

/**
 * `uploadFile` decides by the `code` property, not by the message.
 */
const failure = (code: string) => Object.assign(new Error(code), { code })

/** An engine that accepts uploads, or fails where `fail` returns an error. */
const startEngine = (fail: (method: string, count: number) => Error | null = () => null) => {
  const calls: [method: string, offset?: number][] = []
  const call = async (method: string, { offset, data = '' }: { offset: number; data?: string }) => {
    // Recorded before `fail` runs, so `count` includes the current call and starts at 1.
    calls.push(method === 'upload.chunk' ? [method, offset] : [method])
    const error = fail(method, calls.length)
    if (error) throw error
    return { id: 'u1', received: offset + base64Bytes(data) }
  }
  return { calls, client: { call } as unknown as EngineClient }
}

const MIB = 1_048_576
const file = (size: number) => new File([new Uint8Array(size)], 'big.zip')

test('a file goes in pieces, each where the last one ended', async () => {
  const { client, calls } = startEngine()
  const progress: number[] = []
  expect(await uploadFile(client, file(2.5 * MIB), (sent) => progress.push(sent))).toBe('u1')
  expect(calls).toEqual([
    ['upload.begin'],
    ['upload.chunk', 0],
    ['upload.chunk', MIB],
    ['upload.chunk', 2 * MIB],
  ])
  expect(progress).toEqual([MIB, 2 * MIB, 2.5 * MIB])
  // An empty file needs no piece, so only `upload.begin` joins the four earlier calls.
  await uploadFile(client, file(0))
  expect(calls).toHaveLength(5)
})

test('a lost piece is sent again up to three times; anything else gives the upload up', async () => {
  // Call 1 is `upload.begin`, so this fails the first try of the only piece.
  const once = startEngine((_, count) => (count === 2 ? failure('timeout') : null))
  expect(await uploadFile(once.client, file(1))).toBe('u1')

  const always = startEngine((method) => (method === 'upload.chunk' ? failure('disconnected') : null))
  await expect(uploadFile(always.client, file(1))).rejects.toThrow('disconnected')
  expect(always.calls.map(([method]) => method)).toEqual([
    'upload.begin',
    ...['upload.chunk', 'upload.chunk', 'upload.chunk'],
    'upload.abort',
  ])

  // An error without a code is not retried, which leaves begin, one chunk and abort.
  const refused = startEngine((method) => (method === 'upload.chunk' ? new Error('no room') : null))
  await expect(uploadFile(refused.client, file(1))).rejects.toThrow('no room')
  expect(refused.calls).toHaveLength(3)
})

test('an upload that may not be, or no longer, ends by itself', async () => {
  const remote = startEngine(() => failure('pc_only'))
  await expect(uploadFile(remote.client, file(1))).rejects.toBeInstanceOf(UploadUnsupported)

  const { client, calls } = startEngine()
  let stopped = false
  const upload = uploadFile(
    client,
    file(2 * MIB),
    () => {
      // Set after the first piece and checked before the second, so the second is never sent.
      stopped = true
    },
    () => stopped,
  )
  await expect(upload).rejects.toBeInstanceOf(UploadCancelled)
  expect(calls.at(-1)).toEqual(['upload.abort'])

  // One byte over 500 MiB. The size is checked before any call, so the count stays at 3, and a
  // plain object will do as the file.
  const huge = { name: 'huge', type: '', size: 524_288_001 } as File
  await expect(uploadFile(client, huge)).rejects.toThrow('파일이 너무 커요 · 500MB까지 보낼 수 있어요')
  expect(calls).toHaveLength(3)
})
