/*
 * Checks that file addresses from the storage service are refused unless they match the request. A
 * stub gives one fixed answer to the call; each faulty part is merged over a sound answer and must
 * make the request reject with `bad_answer`.
 */
import { clientMessageId } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { requestDownload, requestUploads } from './signed-addresses'

const [room, message] = [clientMessageId(), clientMessageId()]
const origin = 'https://files.test'
const FILE = { name: 'a.txt', size: 3, type: 'text/plain' }
const ENTRY = { ...FILE, key: `rooms/${room}/${message}/0` }
const SLOT = { url: `${origin}/a`, headers: { 'content-type': 'text/plain' } }
const SOUND = { files: [ENTRY], uploads: [SLOT] }

const answering = (answer: unknown) => ({ origin, call: async () => answer })

test.each([
  ['another size', { files: [{ ...ENTRY, size: 4 }] }],
  ["another message's key", { files: [{ ...ENTRY, key: `rooms/${room}/${room}/0` }] }],
  ['a host that only begins like the storage', { uploads: [{ ...SLOT, url: `${origin}.evil.test/a` }] }],
  ['a header that is no text', { uploads: [{ ...SLOT, headers: { length: 3 } }] }],
  ['a slot too many', { uploads: [SLOT, SLOT] }],
])('upload slots with %s are refused', async (_, fault) => {
  // The sound answer must pass first, so the refusal below can only come from the part that the
  // row replaces.
  expect(await requestUploads(answering(SOUND), room, message, [FILE])).toEqual(SOUND)
  await expect(requestUploads(answering({ ...SOUND, ...fault }), room, message, [FILE])).rejects.toThrow(
    'bad_answer',
  )
})

test('a download outside the storage is refused', async () => {
  // Before an `@`, the origin's host is only user information, so this address leads to another
  // host.
  const storage = answering({ url: `${origin}@evil.test/a`, name: 'a.txt' })
  await expect(requestDownload(storage, room, message, 0)).rejects.toThrow('bad_answer')
})
