// The cloud is scripted here. The desktop application's tests connect two real PCs.
import fs from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import type { OtherPcsEvent, PcRow } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFile } from '../../testing/temp-file'
import { RelayConnection } from '../client/relay-connection'
import { createOtherPcs } from './other-pcs'
import { type PairedPc, pairedPcsIn } from './store'

/**
 * The key matches the one in `entry`, since connect compares the two before it opens a connection.
 */
const row = (id: string) => ({ id, relay_host_id: id, host_public_key: 'key', last_seen_at: null }) as PcRow
const entry = (pcId: string): PairedPc => ({
  pcId,
  relayHostId: pcId,
  hostPublicKeyB64: 'key',
  relayDeviceId: 'device',
  deviceToken: 'token',
  credential: { kind: 'resume', token: 'resume' },
})

/**
 * `store` works on the same file as `pcs`, so tests can seed pairings without going through a
 * request. `userId`, `listRows` and `status` are mocks that a test can change midway.
 */
const otherPcs = () => {
  const file = tempFile('other-pcs.json')
  const events: OtherPcsEvent[] = []
  const userId = vi.fn((): string | null => 'me')
  const listRows = vi.fn(async () => [row('self'), row('other')])
  const status = vi.fn(async (): Promise<unknown> => ({ state: 'pending' }))
  const pcs = createOtherPcs({
    file,
    relayOrigin: 'http://127.0.0.1:1',
    call: async (name) => (name === 'pairing_status' ? status() : { id: 'request' }),
    listRows,
    userId,
    isSelf: ({ id }) => id === 'self',
    label: () => '이 PC',
    emit: (event) => events.push(event),
    log: () => {},
    // Yields to the event loop without waiting, so that status polling takes no real time.
    sleep: () => setImmediate(),
  })
  onTestFinished(pcs.closeAll)
  return { pcs, store: pairedPcsIn(file), events, userId, listRows, status }
}

test('pairings count for their own account only, and never for this PC', async () => {
  const { pcs, store, userId } = otherPcs()
  // Even a stored pairing for 'self' must be listed as unpaired.
  for (const id of ['self', 'other']) store.save('me', entry(id))
  expect(await pcs.list()).toMatchObject({ selfId: 'self', pcs: [{ paired: false }, { paired: true }] })
  expect(await pcs.pair('self')).toEqual({ kind: 'unknown-pc' })
  userId.mockReturnValue('another')
  expect(await pcs.connect('other')).toBe('needs-approval')
  // `call` first tries to connect; with no pairing stored for this account there is still no link,
  // hence the error.
  await expect(pcs.call('other', 'pcs.me')).rejects.toThrow('PC에 연결하지 않았어요')
})

test('being offline is not being signed out', async () => {
  const { pcs, listRows, userId } = otherPcs()
  listRows.mockRejectedValue(new Error('signed_out'))
  await expect(pcs.list()).rejects.toThrow('인터넷에 연결하지 못했어요')
  const listing = pcs.list()
  // The list request is already under way. With the user gone by the time it fails, the original
  // error is passed on instead of the offline message.
  userId.mockReturnValue(null)
  await expect(listing).rejects.toThrow('signed_out')
})

test('no connection is opened for a changed key, after a change of account, or after everything was closed', async () => {
  const { pcs, store, userId } = otherPcs()
  store.save('me', { ...entry('other'), hostPublicKeyB64: 'older key' })
  expect(await pcs.connect('other')).toBe('host-key-mismatch')

  store.save('me', entry('other'))
  // Not awaited, so connect is suspended at the list of rows when closeAll raises the counter that
  // connect compares afterwards.
  const stopped = pcs.connect('other')
  pcs.closeAll()
  expect(await stopped).toBe('closed')
  const overtaken = pcs.connect('other')
  userId.mockReturnValue('another')
  await expect(overtaken).rejects.toThrow('signed_out')
})

test.for([
  ['denied', 'denied'],
  ['missing', 'expired'],
  ['failed', 'host-failed'],
  ['sealed', 'bad-seal'],
  ['unheard-of', 'failed'],
])('the state "%s" ends the later of two pairings as "%s"', async ([state, kind]) => {
  const { pcs, events, status } = otherPcs()
  await pcs.pair('other')
  // The second call aborts the first pairing, which then emits nothing, so exactly one event is
  // expected.
  await pcs.pair('other')
  // One failed status call must not end the pairing; the state that follows decides the result.
  status.mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ state })
  await expect.poll(() => events).toEqual([{ type: 'paired', pcId: 'other', result: { kind } }])
})

test('a list that cannot be read is not written over', async () => {
  const { pcs, store } = otherPcs()
  for (const id of ['other', 'third']) store.save('me', entry(id))
  const read = vi.spyOn(fs, 'readFileSync').mockImplementation(() => {
    throw new Error('locked')
  })
  // unpair reads the store before its first await, so the read has already failed when the mock is
  // restored in the next line. It fails before `forget`, which leaves both entries in place.
  const unpairing = pcs.unpair('other')
  read.mockRestore()
  await expect(unpairing).rejects.toThrow('locked')
  expect(store.all('me')).toHaveLength(2)
})

test('what needs another program or the person gets more time than other calls', async () => {
  const { pcs, store } = otherPcs()
  store.save('me', entry('other'))
  // Stubbed on the prototype because the connection is created inside `pcs`; no reply from another
  // PC is needed.
  const call = vi.spyOn(RelayConnection.prototype, 'call').mockResolvedValue({})
  onTestFinished(() => call.mockRestore())
  for (const method of ['cards.scan', 'app.call', 'cards.list']) await pcs.call('other', method)
  // 'cards.list' has no entry in the table of time limits, so undefined is passed and the
  // connection's own default applies.
  expect(call.mock.calls.map(([, , limitMs]) => limitMs)).toEqual([130_000, 3_600_000, undefined])
})
