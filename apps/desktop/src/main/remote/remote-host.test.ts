import { mkdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { OFF } from '@pelmoria/contract'
import { createPhone } from '@pelmoria/stand-ins/phone'
import { expect, test, vi } from 'vitest'
import { remotePc } from '../../../test/support/remote-pc'
import { holdAnswer, testCloud } from '../../../test/support/test-cloud'

// The time limit is long, since pairing waits for the next poll of the inbox.
vi.setConfig({ testTimeout: 40_000 })
/**
 * Shorter than the test's own limit of 40 seconds, so a poll that never succeeds can report its
 * mismatch before the test times out.
 */
const PATIENT = { timeout: 15_000 }

const open = async () => {
  const cloud = await testCloud()
  return { cloud, phone: createPhone(cloud), ...remotePc(cloud) }
}

test('signed out it asks the cloud nothing; signed in it registers, and is the same PC after a restart', async () => {
  const { cloud, host, call, events, dataDir, engine } = await open()
  expect(await call('remote.status', {})).toEqual(OFF)
  // Before `start` there are no host keys, so `requireRegistration` fails with `not_ready` before
  // it looks at the sign-in. After `start`, the same guard asks for the sign-in instead.
  await expect(call('remote.setEnabled', { enabled: true })).rejects.toThrow('not_ready')
  await host.start()
  host.setFocused(true)
  const relayHostId = expect.stringMatching(/^[\w-]{16}$/)
  expect(await call('pcs.me', {})).toEqual({ name: 'desk', pcId: null, relayHostId, isMain: false })
  await expect(call('pcs.rename', { name: '책상' })).rejects.toThrow('먼저 pelmoria에 로그인해 주세요')
  await expect(host.pushSelf('wait', 'ref', false)).rejects.toThrow('signed_out')
  expect(cloud.traffic.requests).toEqual([])

  const status = await call('auth.signIn', {})
  expect(events).toContainEqual({ type: 'auth.changed', status })
  // `signIn` does not wait for the registration, which the auth listener starts in the background.
  // `mainPc` stays null until the project report that follows it is answered.
  await expect.poll(() => host.mainPc(), PATIENT).toEqual({ isMain: true, mainProjects: [] })
  await expect.poll(() => cloud.changes.openCount, PATIENT).toBe(1)
  await expect(call('pcs.rename', { name: '  ' })).rejects.toThrow('이름을 적어 주세요')
  const record = await call('pcs.rename', { name: ' 책상 ' })
  expect(record).toEqual({ name: '책상', pcId: cloud.pcs[0]?.id, relayHostId, isMain: true })
  expect(await call('remote.setEnabled', { enabled: true })).toEqual({ ...OFF, enabled: true })
  // Remote access is on but no device is paired, so `recompute` puts no demand on the relay and no
  // token is requested.
  expect(cloud.traffic.received('relay-token')).toEqual([])

  host.stop()
  await engine.stop()
  await expect.poll(() => cloud.changes.openCount, PATIENT).toBe(0)
  // The new host reads the same key file and so registers with the same relay host ID. Its name
  // comes from the cloud's answer, not from the `pcName` option.
  const again = remotePc(cloud, { dataDir }).host
  await again.start()
  expect([again.pc(), again.status().enabled]).toEqual([record, true])
})

// A null token means signed out. While a user ID is still known, a missing token has to be an
// error instead, or a lost connection would look like a sign-out.
test('without a line, a signed-in account does not count as signed out for its credits', async () => {
  const { cloud, host } = await open()
  const { accessToken } = host.imageCredits
  expect(await accessToken()).toBeNull()
  cloud.settings.accessTokenLifeMs = 0
  await host.signIn()
  cloud.traffic.next('refresh', { cut: 'before' })
  await expect(accessToken()).rejects.toThrow('클라우드에 연결하지 못했어요')
})

test('a paired phone drives the engine while remote access is on, and until it is revoked', async () => {
  const { cloud, phone, call, goOnline, pair, dataDir } = await open()
  const pcId = await goOnline()
  const paired = await pair(phone)
  const first = await phone.connect(paired)
  expect(await first.call('pcs.me')).toMatchObject({ pcId })
  await expect(first.call('auth.signOut')).rejects.toMatchObject({ code: 'pc_only' })
  const device = { id: paired.relayDeviceId, label: '내 휴대폰', connected: true }
  expect(await call('remote.status', {})).toMatchObject({ relay: 'online', devices: [device] })
  expect(readFileSync(path.join(dataDir, 'relay-devices.json'), 'utf8')).not.toContain(paired.deviceToken)

  const relay = async () => (await call('remote.status', {})).relay
  await call('remote.setEnabled', { enabled: false })
  await first.closed
  await expect.poll(relay, PATIENT).toBe('off')
  await call('remote.setEnabled', { enabled: true })
  await expect.poll(relay, PATIENT).toBe('online')

  // The earlier pairing still connects after remote access was off and on again. Only the
  // revocation ends it, on this PC and then in the cloud.
  const second = await phone.connect(paired)
  expect(await call('remote.revoke', { id: device.id })).toMatchObject({ devices: [] })
  await second.closed
  expect(cloud.traffic.received('pairing_revoke')).toMatchObject([
    { body: { pc: pcId, device_id: device.id } },
  ])
})

test('a sign-in under another account first ends all that the old one had', async () => {
  const { cloud, phone, host, events, goOnline, pair, nextPairingRequest } = await open()
  const pcId = await goOnline()
  const link = await phone.connect(await pair(phone))
  host.setFocused(true)
  const shown = nextPairingRequest()
  await phone.requestPairing(pcId)
  const { id } = await shown

  // Drops the events of the first account, so the list below holds just what the second sign-in
  // causes. Its order matters: `handleAuthChange` reports the sign-out first, then refuses the
  // waiting pairing request.
  events.length = 0
  cloud.settings.signsIn = 'other@example.com'
  await host.signIn()
  await link.closed
  expect(events.filter(({ type }) => !/^(remote.changed|rooms)/.test(type))).toMatchObject([
    { type: 'auth.changed', status: { signedIn: false } },
    { type: 'remote.pairing.closed', id },
    { type: 'auth.changed', status: { email: 'other@example.com' } },
  ])
  await expect.poll(() => host.pc().pcId, PATIENT).not.toBeNull()
  expect(host.pc().pcId).not.toBe(pcId)
  await expect.poll(() => host.status(), PATIENT).toEqual(OFF)
  await expect.poll(() => cloud.traffic.received('/changes'), PATIENT).toHaveLength(2)
})

test('a registration that is answered after the sign-out starts nothing', async () => {
  const { cloud, host, dataDir, engine, goOnline } = await open()
  await goOnline()
  host.stop()
  await engine.stop()

  const again = remotePc(cloud, { dataDir }).host
  const held = holdAnswer(cloud, 'pc_register')
  const starting = again.start()
  await held.requestArrived()
  // Signing out raises the registration's `stopCount` while the answer is held. The late answer
  // then throws `StoppedMeanwhile`, which `start` swallows, so `starting` resolves. `whenSignedIn`
  // sees that its sign-in is no longer current and starts no inbox.
  await again.signOut()
  held.release()
  await starting
  expect([again.pc().pcId, again.status(), again.mainPc()]).toEqual([null, OFF, null])
})

test('a host key that cannot be read fails the start, and the host stays not ready', async () => {
  const { host, dataDir } = await open()
  // A directory in place of the key file makes reading it fail. `started` then stays unset, so
  // even a successful sign-in registers nothing.
  mkdirSync(path.join(dataDir, 'relay-host-key.json'))
  await expect(host.start()).rejects.toThrow()
  await host.signIn()
  await expect(host.setMain()).rejects.toThrow('not_ready')
})

test('a second PC of the account pairs under its own name, and drives the first', async () => {
  const { cloud, host, call, goOnline, nextPairingRequest } = await open()
  const pcId = await goOnline()
  const laptop = remotePc(cloud, { pcName: 'laptop' })
  const selfId = await laptop.goOnline()
  // Each emoji takes two UTF-16 units, so this name has 32 code points but 64 units. The label is
  // cut at 54 code points and keeps all 32; a cut at 54 units would leave 27.
  await laptop.host.rename('😀'.repeat(32))
  expect(await laptop.host.setMain()).toMatchObject({ isMain: true })
  const { otherPcs } = laptop.host
  expect(await otherPcs.list()).toMatchObject({ selfId, pcs: [{ id: selfId }, { id: pcId, paired: false }] })

  const paired = new Promise((resolve) =>
    laptop.host.onOtherPcs((event) => event.type === 'paired' && resolve(event.result)),
  )
  const shown = nextPairingRequest()
  const request = await otherPcs.pair(pcId)
  const { id, label, code } = await shown
  expect((await call('remote.status', {})).pairings).toMatchObject([{ id, code }]) // for a window that opens later
  expect([request, label]).toEqual([{ kind: 'requested', code }, `${'😀'.repeat(32)} (설치형 앱)`])
  host.answerPairing(id, true)
  expect(await paired).toEqual({ kind: 'paired' })
  expect(await otherPcs.call(pcId, 'pcs.me', {})).toMatchObject({ name: 'desk' })

  await laptop.host.signOut()
  await expect.poll(() => host.status().devices, PATIENT).toMatchObject([{ connected: false }])
})
