/*
 * Drives a PairingInbox against a scripted cloud and relay, with a real DeviceRegistry and host
 * keys in temporary files. A test lists requests, calls tick or start, answers the questions that
 * come up, and then compares the answers sent to the cloud with the devices left in the registry.
 * A tick does not wait for the person, so whatever follows a question has to be polled for.
 */
import { mkdirSync, rmdirSync } from 'node:fs'
import type { Fields, PairingRequest } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFile } from '../../testing/temp-file'
import { toB64 } from '../bytes'
import { boxKeyPair } from '../crypto'
import { DeviceRegistry, loadOrCreateHostKeys } from '../host'
import { writeSecretFile } from '../secret-file'
import { PairingInbox } from './pairing-inbox'

/**
 * Builds an entry as the cloud lists it, open for another minute. The public key is a real one
 * because the confirmation code and the sealed offer are computed from it.
 */
const listed = (id: string, more: Fields = {}) => ({
  id,
  label: '폰',
  clientPublicKeyB64: toB64(boxKeyPair().publicKey),
  expiresAt: new Date(Date.now() + 60_000).toISOString(),
  ...more,
})

/**
 * The inbox reads `state` through callbacks each time, so a test can change the account or switch
 * access off in the middle of a request.
 */
const inboxWith = async (requests: Fields[]) => {
  const state = { userId: 'me', enabled: true }
  const cloud = {
    pairing_poll: vi.fn(async (_: Fields): Promise<unknown> => ({ requests })),
    pairing_revoked: vi.fn(async (_: Fields) => ({ deviceIds: [] as string[] })),
    pairing_answer: vi.fn(async (_: Fields) => {}),
    pairing_fail: vi.fn(async (_: Fields) => {}),
  }
  const createInvite = vi.fn(async () => ({ inviteToken: 'i'.repeat(43), expiresAt: Date.now() + 1000 }))
  const online = vi.fn().mockResolvedValue({ control: { createInvite }, cellUrl: '', assignmentEpoch: 1 })
  const setDemand = vi.fn()
  const file = tempFile('devices.json')
  const registry = new DeviceRegistry(file)
  const asked: (PairingRequest & { answer(allow: boolean): void })[] = []
  const inbox = new PairingInbox({
    rpc: (name, args) => cloud[name as keyof typeof cloud](args),
    pcId: () => 'pc',
    userId: () => state.userId,
    enabled: () => state.enabled,
    keys: await loadOrCreateHostKeys(tempFile('key.json')),
    registry,
    relay: { online, setDemand },
    relayOrigin: '',
    // The promise stays pending until the test calls `answer`, and until then the inbox asks
    // nothing else.
    ask: (request) => new Promise((answer) => asked.push({ ...request, answer })),
    onPaired: () => {},
    revokeDevice: async (id) => registry.revoke(id),
    log: () => {},
  })
  onTestFinished(() => inbox.stop())
  const answers = () => cloud.pairing_answer.mock.calls.map(([{ request, approve }]) => [request, approve])
  // The question appears only after the confirmation code has been computed, which tick does not
  // await.
  const question = (index: number) => vi.waitUntil(() => asked[index], { interval: 1, timeout: 10_000 })
  return { inbox, state, cloud, online, createInvite, setDemand, file, registry, asked, question, answers }
}

// 'soon' parses to NaN, and NaN > now is false, so 'timeless' is dropped just like 'old'. The
// label of 'first' consists of invisible characters only, so the fallback label is shown.
test('one request is asked at a time, each once, and none that has run out', async () => {
  const { inbox, asked, question, answers } = await inboxWith([
    listed('old', { expiresAt: '2020-01-01T00:00:00Z' }),
    listed('timeless', { expiresAt: 'soon' }),
    listed('first', { label: '\u200b\u202e', knownDeviceId: null }),
    listed('second'),
  ])
  await inbox.tick()
  // 'first' is already marked as handled and its question is still open, so this poll neither
  // repeats it nor marks 'second', which stays for a later poll.
  await inbox.tick()
  ;(await question(0)).answer(false)
  expect(asked).toMatchObject([{ id: 'first', label: '기기' }])
  // The next question is possible only once the refusal of 'first' has been sent, so polling
  // repeats every millisecond instead of relying on one well-timed tick.
  inbox.start(1)
  ;(await question(1)).answer(true)
  await expect.poll(answers).toEqual([
    ['first', false],
    ['second', true],
  ])
  expect(asked).toHaveLength(2)
})

test.for([{ enabled: false }, { userId: 'another' }])('a yes after %o is a refusal', async (change) => {
  const { inbox, state, question, answers, registry } = await inboxWith([listed('r')])
  await inbox.tick()
  const { answer } = await question(0)
  // The change comes while the question is open, so only the second check of account and setting,
  // after the answer, can catch it.
  Object.assign(state, change)
  answer(true)
  await expect.poll(answers).toEqual([['r', false]])
  expect([...registry.list('me'), ...registry.list('another')]).toEqual([])
})

// The first two steps report their own reason to the device. A failed pairing_answer is only
// logged, so no reason is expected there.
test.for([
  ['online', ['relay_offline']],
  ['createInvite', ['invite_failed']],
  ['pairing_answer', []],
] as const)('when %s fails, the device is taken out again', async ([step, reasons]) => {
  const { inbox, cloud, online, createInvite, question, registry, setDemand } = await inboxWith([listed('r')])
  ;({ online, createInvite, ...cloud })[step].mockRejectedValue(new Error('down'))
  await inbox.tick()
  ;(await question(0)).answer(true)
  // Demand is released in the `finally` of the invite step, after which the error travels on and
  // the new device is revoked.
  await expect.poll(() => setDemand.mock.calls).toEqual([['pairing', false]])
  expect(cloud.pairing_fail.mock.calls.map(([{ reason }]) => reason)).toEqual(reasons)
  expect([registry.list('me'), registry.revokeOutbox]).toEqual([[], []])
})

test('a device that cannot be stored is told so, and does not wait for the end of its request', async () => {
  const { inbox, cloud, question, registry } = await inboxWith([listed('r')])
  // The real `add` throws synchronously; the inbox wraps it in an async function so that this
  // still reaches the handler that reports to the device.
  vi.spyOn(registry, 'add').mockImplementation(() => {
    throw new Error('ENOSPC')
  })
  await inbox.tick()
  ;(await question(0)).answer(true)
  await expect
    .poll(() => cloud.pairing_fail.mock.calls)
    .toEqual([[{ request: 'r', reason: 'invite_failed' }]])
})

test('a known device is invited unasked, but only while it is paired and the cloud can say so', async () => {
  // The cloud mock returns this very array, so entries pushed below show up in the next poll.
  const requests: Fields[] = []
  const { inbox, cloud, registry, asked, answers } = await inboxWith(requests)
  // Only 'kept' may be invited: 'unpaired' will be on the revoked list, 'foreign' belongs to
  // another account, and 'unknown' was never stored.
  const owners = { kept: 'me', unpaired: 'me', foreign: 'another' }
  for (const [id, owner] of Object.entries(owners))
    requests.push(listed(id, { knownDeviceId: registry.add(id, owner).device.id }))
  requests.push(listed('unknown', { knownDeviceId: 'nobody' }))

  // Without the revoked list the inbox cannot tell whether a device is still paired, so it leaves
  // the requests unhandled and the next tick can answer them.
  cloud.pairing_revoked.mockRejectedValueOnce(new Error('down'))
  await inbox.tick()
  expect(answers()).toEqual([])
  // Index 1 is 'unpaired', following the order of `owners`.
  cloud.pairing_revoked.mockResolvedValue({ deviceIds: [String(requests[1]?.knownDeviceId)] })
  await inbox.tick()
  expect(Object.fromEntries(answers())).toEqual({
    kept: true,
    unpaired: false,
    foreign: false,
    unknown: false,
  })
  expect([asked, registry.list('me').map(({ label }) => label)]).toEqual([[], ['kept']])
})

test('a known device waits while the list of devices cannot be read', async () => {
  const { inbox, file, answers } = await inboxWith([listed('r', { knownDeviceId: 'dev' })])
  // A directory in place of the file makes reading fail. An empty list would instead look like an
  // unknown device and lead to a refusal, upon which the device deletes its pairing.
  mkdirSync(file, { recursive: true })
  await inbox.tick()
  expect(answers()).toEqual([])
  rmdirSync(file)
  writeSecretFile(file, JSON.stringify({ devices: [{ id: 'dev', tokenHash: '', ownerUserId: 'me' }] }))
  await inbox.tick()
  expect(answers()).toEqual([['r', true]])
})

test('a poll that is answered after a new start is dropped and does not poll on', async () => {
  const { inbox, cloud, answers } = await inboxWith([])
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // An unknown device is refused without a question, so if this late result were processed, it
  // would show up in `answers`.
  const late = { requests: [listed('late', { knownDeviceId: 'nobody' })] }
  cloud.pairing_poll.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 100, late)))
  inbox.start()
  inbox.start()
  // The first start would poll again at 100 + 4000 = 4100 ms, so 4200 ms is long enough to notice
  // it.
  await vi.advanceTimersByTimeAsync(4200)
  // One poll for each of the two starts, and a second poll only for the later one.
  expect([answers(), cloud.pairing_poll.mock.calls.length]).toEqual([[], 3])
})
