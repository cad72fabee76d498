/*
 * Runs data links end to end: a phone client pairs with a test PC, opens an encrypted link through
 * the relay and calls the engine behind it. The tests then disturb one part, such as a frame, a
 * token, the account, the control connection or the clock, and check what the phone, the engine
 * and the host make of it. Each test builds its own PC, so no pairing or link carries over. Links
 * end asynchronously, which is why many checks first wait with `until` or `link.closed`.
 */
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { type Mischief, type PairedPhone, PhoneLink } from '@pelmoria/stand-ins/phone'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { gate, type TestPc, testPc, until, useFakeTimeouts } from '../../testing/test-pc'
import { DataLinks } from './data-links'

const REQUEST = { id: 'a', method: 'session.send' }

test('a phone drives the engine, and the relay sees no method, text or device token', async () => {
  const { pair, phone, engine, relay, host, registry } = await testPc()
  const paired = await pair()
  const link = await phone.connect(paired)
  expect(host.connectedDeviceIds()).toEqual(new Set([paired.relayDeviceId]))
  expect(registry.get(paired.relayDeviceId)?.lastSeenAt).toEqual(expect.any(Number))

  const slow = gate()
  // Holds this answer back until the gate opens, so the later `session.send` can only finish if
  // calls do not wait for each other.
  engine.answers['doc.list'] = () => slow.opened
  const waiting = link.call('doc.list')
  engine.emit({ type: 'turn.started', text: 'the-secret-plan' })
  // One repeat is 28 bytes in UTF-8, so the text has 1.12 million bytes before encryption, with
  // characters of one, three and four bytes.
  const params = { text: 'the-secret-plan 비밀 😀 '.repeat(40_000) }
  expect(await link.call('session.send', params)).toEqual(params)
  slow.open()
  await waiting
  await expect(link.call('vault.put')).rejects.toMatchObject({ code: 'pc_only' })
  expect(link.events).toEqual([{ type: 'turn.started', text: 'the-secret-plan' }])

  // Searches each message both as it was sent and decoded from base64, since a secret that was
  // merely encoded would escape the first search.
  const seen = Buffer.concat(
    relay.seen.flatMap(({ text }) => [Buffer.from(text), Buffer.from(text, 'base64')]),
  )
  // Shows that the search does find readable text, without which the checks below would prove
  // nothing.
  expect(seen.includes('e2ee_hello')).toBe(true)
  for (const secret of [
    'session.send',
    'pairing.',
    'turn.started',
    'the-secret-plan',
    '비밀 😀',
    paired.deviceToken,
  ])
    expect(seen.includes(secret), secret).toBe(false)

  await link.close()
  await until(() => host.connectedDeviceIds().size === 0 && engine.listeners.size === 0)
  expect((await phone.connect(paired)).credentialKind).toBe('resume')
})

/** Changes one character of the encrypted payload. */
const changed = (frame: string) => frame.slice(0, 110) + (frame[110] === 'A' ? 'B' : 'A') + frame.slice(111)
const twice = (frame: string) => [frame, frame]

// The number is how many calls reach the engine. A repeated frame counts once, because its first
// copy is genuine. In the reordered pair the later frame comes first and is refused, and the good
// one behind it finds the link closed.
test.each<[string, number, (link: PhoneLink, other: PhoneLink) => (string | Buffer)[]]>([
  ['changed', 0, (link) => [changed(link.seal(REQUEST))]],
  ['repeated', 1, (link) => twice(link.seal(REQUEST))],
  ['reordered', 0, (link) => [link.seal(REQUEST), link.seal(REQUEST)].reverse()],
  ['sealed for another link', 0, (_link, other) => [other.seal(REQUEST)]],
  ['binary', 0, (link) => [Buffer.from(link.seal(REQUEST))]],
  ['plain', 0, (link) => [JSON.stringify(REQUEST), link.seal(REQUEST)]],
])('a frame that is %s ends its link', async (_name, calls, frames) => {
  const { pair, engine, host } = await testPc()
  const paired = await pair()
  const [link, other] = [await PhoneLink.open(paired), await PhoneLink.open(paired)]
  for (const frame of frames(link, other)) link.socket.send(frame)
  await link.closed
  expect(engine.calls).toHaveLength(calls)
  // The other link of the same device stays up, so the device still counts as connected.
  expect([host.state, host.connectedDeviceIds().size]).toEqual(['online', 1])
})

// A word is the code of an encrypted error, which the host can send only after a valid hello. 1000
// is a bare close: a token of 20,000 characters makes the frame longer than the 16,384 allowed
// before authentication, so it is not even decrypted.
test.each<[string, unknown, (pc: TestPc) => Promise<[PairedPhone, Mischief?]>]>([
  ['an unknown token', 'unauthorized', async ({ pair }) => [{ ...(await pair()), deviceToken: 'guess' }]],
  [
    "another device's token",
    'unauthorized',
    async ({ pair }) => [{ ...(await pair()), deviceToken: (await pair()).deviceToken }],
  ],
  ["another account's device", 'unauthorized', async ({ pair }) => [await pair('somebody-else')]],
  [
    'a revoked device that the relay still lets in',
    'unauthorized',
    async ({ pair, registry }) => {
      const paired = await pair()
      // Changes the PC's registry alone, so here it is the PC that has to turn the device away.
      registry.revoke(paired.relayDeviceId, false)
      return [paired]
    },
  ],
  [
    'an authentication with an extra key',
    'bad_auth',
    async ({ pair }) => [await pair(), { auth: { extra: 1 } }],
  ],
  [
    'a long frame before the authentication, unread,',
    1000,
    async ({ pair }) => [{ ...(await pair()), deviceToken: 'x'.repeat(20_000) }],
  ],
  ['a hello with an extra key', 1000, async ({ pair }) => [await pair(), { hello: { extra: 1 } }]],
])('%s is refused', async (_name, code, prepare) => {
  const pc = await testPc()
  await expect(PhoneLink.open(...(await prepare(pc)))).rejects.toMatchObject({ code })
  expect(pc.engine.listeners.size).toBe(0)
})

test('after a change of account the next request is refused and ends the link', async () => {
  const { pair, cloud, engine } = await testPc()
  const link = await PhoneLink.open(await pair())
  // The link was opened under the former account, so the check has to happen again at the request.
  cloud.settings.signsIn = 'other@example.com'
  await expect(link.call('project.list')).rejects.toMatchObject({ code: 'unauthorized' })
  await link.closed
  expect(engine.calls).toEqual([])
})

test('a revoke ends the link at once, and reaches the relay when that is back', async () => {
  const { pair, host, relay, registry, cloud } = await testPc()
  const paired = await pair()
  const link = await PhoneLink.open(paired)
  // Set before the drop, so that the host cannot simply reconnect.
  cloud.traffic.offline = true
  relay.drop('control')
  await until(() => host.state !== 'online')
  // The data link outlives the control connection, but this call needs the relay and fails with
  // the control client's error.
  await expect(link.call('pairing.getEndpoints', { installReqId: 'r' })).rejects.toThrow(
    'relay_control_not_active',
  )

  await host.revoke('dev_unknown-to-the-relay')
  await host.revoke(paired.relayDeviceId)
  expect(host.connectedDeviceIds().size).toBe(0)
  await link.closed
  // The unknown device is queued as well, hence two entries.
  expect(registry.revokeOutbox).toHaveLength(2)
  cloud.traffic.offline = false
  await until(() => registry.revokeOutbox.length === 0)
  // Now the relay itself refuses the device, with a close code in place of the PC's
  // `unauthorized`.
  await expect(PhoneLink.open(paired)).rejects.toMatchObject({ code: 4403 })
})

test('switching remote access off puts devices out, also while a pairing holds the relay', async () => {
  const { pair, host, relay, engine } = await testPc()
  const paired = await pair()
  const link = await PhoneLink.open(paired)
  const { control } = await host.online()
  // The frame is on its way to the host when remote access is switched off.
  relay.intercept(({ kind, way, text }, { pass }) => {
    // Passed on before the switch, so the host receives the frame when its link is already closed
    // and must not run the call.
    pass(text)
    if (kind === 'data' && way === 'out') host.setDemand('devices', false)
  })
  await expect(link.call('project.list')).rejects.toThrow('closed')
  await until(() => relay.count('data') === 0)
  expect(engine.calls).toEqual([])
  relay.intercept(null)

  const announcements = () => relay.seen.filter(({ text }) => text.includes('"conn-open"')).length
  PhoneLink.open(paired).catch(() => {}) // stays pending until the test ends
  // The first announcement belongs to the link opened at the start, the second to the attempt just
  // made.
  await until(() => announcements() === 2)
  // One socket keeps its messages in order, so once this resolves the host has seen the
  // announcement. It must not take it up later, which is why a single data connection is expected
  // at the end.
  await control.createInvite('dev_next') // the relay answers this after the announcement
  host.setDemand('devices', true)
  await PhoneLink.open(paired)
  expect(relay.count('data')).toBe(1)
})

test('a visit that cannot be saved does not turn the device away', async () => {
  const { pair, registryFile, log } = await testPc()
  const paired = await pair()
  // A directory in the place of the temporary file makes the saving fail.
  mkdirSync(`${registryFile}.tmp`)
  expect(await (await PhoneLink.open(paired)).call('project.list')).toEqual({})
  expect(log).toEqual([expect.stringContaining('device visit not saved')])
})

test('without an engine the link closes, but the device is not told that it is unpaired', async () => {
  const { pair } = await testPc({
    deviceSession: () => {
      throw new Error('engine_not_ready')
    },
  })
  // A bare close and not the code `unauthorized`, which would mean that the PC no longer knows the
  // device.
  await expect(PhoneLink.open(await pair())).rejects.toThrow('closed')
})

test('a silent device is put out after 20 s, and a ready one stays', async () => {
  const { pair, relay } = await testPc()
  const paired = await pair()
  // Comes after the pairing but before the links open, so that their handshake timers run on the
  // fake clock.
  useFakeTimeouts()
  const ready = await PhoneLink.open(paired)
  const silent = PhoneLink.open(paired, { silent: true })
  // Both links have now sent their first message, so both timers are set before the clock moves.
  // The ready link clears its own when it is authenticated.
  await until(() => relay.seen.filter(({ text }) => text.includes('host-data-auth')).length === 2)
  vi.advanceTimersByTime(20_000)
  await expect(silent).rejects.toThrow('closed')
  expect(await ready.call('project.list')).toEqual({})
})

test('a quiet link is kept from running out at a proxy, and one that died without a close ends', async () => {
  const { pair, host } = await testPc()
  const paired = await pair()
  const ping = vi.spyOn(WebSocket.prototype, 'ping')
  onTestFinished(() => ping.mockRestore())
  // `setTimeout` stays real; only the ping interval and the time of last activity follow the fake
  // clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const link = await PhoneLink.open(paired)
  vi.advanceTimersByTime(30_000)
  const [line] = ping.mock.contexts as WebSocket[]
  expect(line?.url).toContain('/host/data/')
  // The first pong starts the measuring of silence. Until then the link counts as active without
  // end.
  await once(line as WebSocket, 'pong')

  ping.mockImplementation(() => {})
  let waiting = 1000
  // Each reading is one byte lower, so every ping after the first sees a reply still draining and
  // counts it as activity. Ten minutes without a pong therefore do not end the link.
  const sending = vi.spyOn(WebSocket.prototype, 'bufferedAmount', 'get').mockImplementation(() => --waiting)
  vi.advanceTimersByTime(10 * 60_000)
  sending.mockRestore()
  // The first ping after the mock still sees fewer bytes than before and counts as activity, 30 s
  // into these 4 minutes. That leaves 3.5 minutes of silence here, and the next 90 s bring it to
  // the limit of 5.
  vi.advanceTimersByTime(4 * 60_000)
  expect(host.connectedDeviceIds().size).toBe(1)
  vi.advanceTimersByTime(90_000)
  expect(host.connectedDeviceIds().size).toBe(0)
  await link.closed
})

test('a device cannot end the control link with a long pairing call', async () => {
  const { pair, states } = await testPc()
  const link = await PhoneLink.open(await pair())
  const call = link.call('pairing.getEndpoints', { installReqId: 'r'.repeat(70_000) })
  await expect(call).rejects.toMatchObject({ code: 'pc_only' })
  // No second `connecting` means that the control connection was never lost.
  expect(states).toEqual(['connecting', 'online'])
})

test('pairing calls are answered by the relay', async () => {
  const link = await PhoneLink.open(await (await testPc()).pair())
  await link.call('pairing.provisionRelay', { reqId: 'r', newResumeTokenHash: 'h' })
  const endpoints = (params: object) => link.call('pairing.getEndpoints', params)
  // Asks by the id under which the credential was installed just above.
  expect(await endpoints({ installReqId: 'r' })).toMatchObject({ installStatus: { status: 'installed' } })
  await expect(endpoints({ installReqId: 'r', resumeConfirmReqId: 'c' })).rejects.toThrow('invalid_basis')
  await expect(endpoints({})).rejects.toThrow('invalid_params')
})

test('a relay that announces thousands of devices is dialled a few times at once', async () => {
  let dials = 0
  // Accepts connections but never answers, so each dial stays unfinished and keeps its place.
  const silent = createServer(() => dials++).listen(0, '127.0.0.1')
  await once(silent, 'listening')
  const { deps } = await testPc()
  const links = new DataLinks(deps, () => undefined)
  const device = { type: 'conn-open', connTicket: 't', kind: 'resume', relayDeviceId: 'd' } as const
  for (let i = 0; i < 20_000; i += 1)
    links.openLink(
      { ...device, connId: `c${i}`, attachDeadlineMs: 9000 },
      `http://127.0.0.1:${(silent.address() as AddressInfo).port}`,
      1,
    )
  // The other announcements have to wait, as none of the 32 dials completes.
  await until(() => dials === 32)
  links.closeAll()
  silent.close()
})
