/*
 * Drives a RelayHost from outside with demands, stops and faults, then judges it by the states it
 * reports, the lines it logs and the messages and requests that reach the other side. Each test
 * gets a host, cloud and relay of its own from testPc, so a fault set in one test does not reach
 * the next. Most steps finish in the background, so the tests wait with `until` for a visible
 * result before they go on or compare.
 */
import { PhoneLink } from '@pelmoria/stand-ins/phone'
import { expect, test, vi } from 'vitest'
import { gate, type TestPc, testPc, until, useFakeTimeouts } from '../../testing/test-pc'
import { backoffDelay } from './relay-host'

const HOUR = 3_600_000

// With no demand set, removing one starts no loop, so not even "connecting" is reported. Later,
// removing the last demand closes the data links as well as the control connection.
test('it asks for nothing without a demand, and leaves nothing when that ends', async () => {
  const { host, cloud, relay, states, pair } = await testPc()
  host.setDemand('devices', false)
  expect([states, cloud.traffic.requests]).toEqual([[], []])
  const link = await PhoneLink.open(await pair())
  host.setDemand('devices', false)
  await link.closed
  await until(() => relay.count('control') === 0)
  expect(states).toEqual(['connecting', 'online', 'off'])
})

// The random factor runs from 0.8 to 1.2, so attempt 0 waits between 800 and 1200 ms. The sixth
// entry is attempt 5, which is past the end of the table and keeps its last value.
test('the pauses grow to half a minute', () => {
  for (const [attempt, ms] of [1000, 2000, 5000, 10_000, 30_000, 30_000].entries())
    expect(Math.abs(backoffDelay(attempt) / ms - 1)).toBeLessThanOrEqual(0.2)
})

// Each row gives the clock shift, the check that fails, how long the later link seems to last, and
// the attempt number expected for the pause after it.
test.each([
  [60_000, 'issuedAt', 1000, 2],
  [-60_000, 'not-expired', 60_000, 0],
])(
  'with the clock %i ms off it keeps its pauses until a link has lasted, and comes back once that is right',
  async (shift, failed, lasting, pause) => {
    const pauses: number[] = []
    let later = 0
    const { host, cloud, relay, log, warnings } = await testPc({
      now: () => Date.now() + later,
      // `push` returns the new length, which is at least 1, so the result is HOUR even when the
      // attempt is 0. No retry then starts by itself, and each `setDemand` below causes exactly
      // one.
      retryDelayMs: (attempt) => pauses.push(attempt) && HOUR,
    })
    cloud.settings.clockShiftMs = shift
    for (const attempts of [1, 2]) {
      host.setDemand('devices', true) // also ends the pause before a retry
      await until(() => pauses.length === attempts && relay.count('control') === 0)
      await fetch(cloud.url) // once this resolves, the host has handled the close too
      expect([host.state, cloud.traffic.received('/relay-token').length]).toEqual(['error', attempts])
    }
    expect(log[0]).toBe(`relay connect failed: relay_host_challenge_transcript:${failed}`)
    expect(warnings[0]).toBe(`[relay] control: host challenge transcript:${failed}`)

    cloud.settings.clockShiftMs = 0
    await host.online()
    // Moved only after the handshake, so that just the age of the link changes. After 1000 ms the
    // count goes on, giving pauses 0, 1, 2; after 60,000 ms it starts again, giving 0, 1, 0.
    later = lasting
    relay.drop()
    await until(() => pauses.length === 3)
    expect(pauses).toEqual([0, 1, pause])
  },
)

// An answer with status 200 that does not fit the schema counts as 502. So does an assignment to
// an origin other than the configured relay.
test.each([
  ['/relay-token', { status: 401 }, 'relay_token_401'],
  ['/relay-token', { status: 200 }, 'relay_token_502'],
  ['/assign', { status: 503 }, 'relay_assign_503'],
  [
    '/assign',
    { status: 200, body: { cellUrl: 'https://other.example', assignmentEpoch: 1 } },
    'relay_assign_502',
  ],
  ['/assign', { cut: 'after' }, 'fetch failed'],
] as const)('%s with %j fails the attempt as %s, and the next one succeeds', async (path, fault, message) => {
  const { host, cloud, log, states } = await testPc()
  cloud.traffic.next(path, fault)
  // A failed attempt does not reject this call. Its waiter stays registered, and the second
  // attempt resolves it.
  await host.online()
  expect(log).toEqual([`relay connect failed: ${message}`])
  expect(states).toEqual(['connecting', 'error', 'connecting', 'online'])
})

/** Drops the socket at the message with this number, counted from 0. */
const cutAt = ({ relay }: TestPc, step: number) => {
  // The count keeps growing after the cut, so one message is lost and the next connection gets
  // through.
  let passed = 0
  relay.intercept(({ text }, { pass, cut }) => (passed++ === step ? cut() : pass(text)))
}

test.each([0, 1, 2, 3])('a line cut at message %i of the proof is dialled again', async (step) => {
  const pc = await testPc()
  cutAt(pc, step)
  await pc.host.online()
  expect(pc.states).toEqual(['connecting', 'error', 'connecting', 'online'])
})

test.each([0, 1, 2, 3])('a line cut at hop %i of a call runs it at most once', async (step) => {
  const pc = await testPc()
  const paired = await pc.pair()
  const link = await PhoneLink.open(paired)
  // Set up after the link is open, so message 0 is the first one of the call and not part of the
  // handshake.
  cutAt(pc, step)
  await expect(link.call('session.send')).rejects.toThrow('closed')
  await until(() => pc.engine.listeners.size === 0)
  const next = await PhoneLink.open(paired)
  await next.call('project.list')
  // A cut at 0 or 1 comes before the engine has the call. At 2 or 3 the engine has run it and just
  // the reply is lost, so the call must not run again on the next link.
  expect(pc.engine.calls).toEqual(step < 2 ? ['project.list'] : ['session.send', 'project.list'])
  expect([link.replies.length, next.replies.length]).toEqual([0, 1])
})

test('a drain keeps the data links, and after a restart of the relay the phone gets in again', async () => {
  const { host, relay, pair, phone, states, log } = await testPc()
  const paired = await pair()
  const link = await phone.connect(paired)
  relay.sendToHosts({ type: 'drain' })
  await until(() => states.length === 5)
  expect(states.slice(2)).toEqual(['error', 'connecting', 'online'])
  // This link was opened before the drain. Ending a control connection leaves the data links open
  // as long as the demand "devices" is set.
  expect(await link.call('project.list')).toEqual({})

  relay.setDown(true)
  await until(() => log.length >= 2)
  // The limit of 1 ms ends this wait alone. The loop keeps dialling, which is why the host comes
  // back below without another call.
  await expect(host.online(1)).rejects.toThrow('relay_offline')
  relay.setDown(false)
  await until(() => host.state === 'online')
  expect(await (await phone.connect(paired)).call('project.list')).toEqual({})
})

test('when its token has run out at the relay it comes back with a new one', async () => {
  const { host, cloud, states } = await testPc()
  cloud.settings.pingEveryMs = 10
  await host.online()
  cloud.relayTokens.revoke()
  await until(() => states.length === 5)
  expect(host.state).toBe('online')
})

test('the relay is given a new token before the old one runs out', async () => {
  const { host, cloud, relay } = await testPc()
  cloud.settings.relayTokenLifeMs = 30_000
  // Timeouts have to be faked before connecting, because the refresh is scheduled as soon as the
  // control connection is up.
  useFakeTimeouts()
  await host.online()
  vi.advanceTimersByTime(5000)
  await until(() => relay.seen.at(-1)?.text.includes('auth-refresh'))
  expect(cloud.relayTokens.get(JSON.parse(relay.seen.at(-1)?.text ?? '').relayJwt)).toBeDefined()
})

test.each(['/relay-token', '/assign'])(
  'a stop while %s hangs connects nobody, and the next sign-in is served',
  async (path) => {
    const { host, cloud, relay, states, log } = await testPc()
    const slow = gate()
    cloud.traffic.next(path, { delay: slow.opened })
    const waiting = host.online()
    await until(() => cloud.traffic.received(path).length === 1)
    host.stop()
    await expect(waiting).rejects.toThrow('relay_offline')

    cloud.settings.signsIn = 'other@example.com'
    // The first loop still hangs in its request, so this demand starts no second one. Once the
    // answer arrives, that loop sees the stop, reports "off" and starts a new loop for the demand
    // set here.
    host.setDemand('devices', true)
    slow.open()
    await until(() => host.state === 'online')
    expect([states, log]).toEqual([['connecting', 'off', 'connecting', 'online'], []])
    // A single hello shows that the attempt from before the stop never reached the relay.
    expect(relay.seen.filter(({ text }) => text.includes('"host-hello"'))).toHaveLength(1)
  },
)
