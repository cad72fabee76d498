// Complete PCs, each with an engine and a remote host. They connect through the stand-in cloud and relay.
import path from 'node:path'
import { fields, isOn, type OtherPcsEvent, type PairingRequest } from '@pelmoria/contract'
import type { Engine } from '@pelmoria/engine'
import { readStore } from '@pelmoria/relay'
import type { CloudSettings, StandInCloud } from '@pelmoria/stand-ins/cloud'
import { createPhone } from '@pelmoria/stand-ins/phone'
import { expect, onTestFinished, test, vi } from 'vitest'
import { remotePc } from '../../../test/support/remote-pc'
import { holdAnswer, testCloud } from '../../../test/support/test-cloud'

/**
 * Polls until the check gives a truthy value. `waitUntil` ends at the first throw, so a check that
 * may fail has to turn its error into a falsy value.
 */
const until = <T>(check: () => T | Promise<T>) => vi.waitUntil(check, { interval: 5, timeout: 15_000 })

const startPc = async (cloud: StandInCloud, pcName: string) => {
  const { host, engine, dataDir, goOnline } = remotePc(cloud, { pcName })
  /** The `echo` params of calls from devices. Such a call returns its `echo`, whatever the method is. */
  const echoed: unknown[] = []
  const call: Engine['call'] = async (method: never, params: never) => {
    const { echo } = fields(params)
    // Compares with undefined, not for falsiness, because the cut-line test sends the echo 0.
    if (echo === undefined) return engine.call(method, params)
    echoed.push(echo)
    return echo as never
  }
  host.setEngine({ call, onEvent: (listener) => engine.onEvent(listener) })

  const asked: PairingRequest[] = []
  engine.onEvent((event) => {
    if (event.type !== 'remote.pairing') return
    asked.push(event.request)
    // Answers in a microtask, so the code that sent the event finishes its current step before the
    // answer arrives.
    queueMicrotask(() => void engine.call('remote.answerPairing', { id: event.request.id, allow: true }))
  })
  const events: OtherPcsEvent[] = []
  host.onOtherPcs((event) => events.push(event))
  return { id: await goOnline(), host, engine, dataDir, asked, events, echoed }
}

/** The laptop uses the desktop remotely. The desktop's person allows every pairing. */
const twoPcs = async (settings?: Partial<CloudSettings>) => {
  const cloud = await testCloud(settings)
  const desktop = await startPc(cloud, '데스크톱')
  const laptop = await startPc(cloud, '노트북')
  // Turns the laptop off as a host. It can still reach other PCs, but nobody can pair with it.
  await laptop.host.setEnabled(false)
  const pcs = laptop.host.otherPcs

  /** Resolves with the result of a pairing and the code that the laptop showed. */
  const pair = async () => {
    // Empties the array that the listener pushes to. Otherwise the search below could find the
    // `paired` event of an earlier pairing.
    laptop.events.length = 0
    const start = await pcs.pair(desktop.id)
    if (start.kind !== 'requested') return start
    const end = await until(() => laptop.events.find((event) => event.type === 'paired'))
    return { ...end.result, code: start.code }
  }
  // Reads the file afresh at each call. Undefined means that no PC is stored, null that the PC is
  // stored without a credential.
  const credential = () => readStore(path.join(laptop.dataDir, 'other-pcs.json'))?.pcs[0]?.credential
  const call = (method: string, params?: object) => pcs.call(desktop.id, method, params)
  /** Waits until a call succeeds. */
  const untilReached = () => until(() => call('pcs.me').catch(() => false))
  return { cloud, desktop, laptop, pcs, pair, credential, call, untilReached }
}

test('two PCs pair by one code and carry calls, events and 5 MB, of which the relay can read nothing', async () => {
  const { cloud, desktop, laptop, pcs, pair, call, credential } = await twoPcs()
  // The opposite direction is refused, since the laptop is off as a host.
  expect(await desktop.host.otherPcs.pair(laptop.id)).toEqual({ kind: 'not-enabled' })
  expect(await pair()).toEqual({ kind: 'paired', code: desktop.asked[0]?.code })
  expect((await pcs.list()).pcs).toMatchObject([{ name: '데스크톱', paired: true }, { paired: false }])

  expect(await call('pcs.me')).toMatchObject({ name: '데스크톱', isMain: true })
  expect(desktop.host.status().devices).toMatchObject([{ label: '노트북 (설치형 앱)', connected: true }])
  // Some methods are kept for the PC itself and refuse a remote caller.
  await expect(call('remote.status')).rejects.toMatchObject({ code: 'pc_only' })
  await desktop.engine.call('project.add', { dir: laptop.dataDir })
  await until(() =>
    laptop.events.some((sent) => sent.type === 'event' && sent.event.type === 'project.changed'),
  )
  // One repetition is 22 bytes in UTF-8, so 230,000 of them make about 5 MB. The mix of one-,
  // three- and four-byte characters would show a text that was cut or joined wrongly.
  const echo = 'top secret 비밀 😀'.repeat(230_000)
  // Both calls are under way at once: each must get its own answer, and the desktop must receive
  // them in the order sent.
  const [long] = await Promise.all([call('pcs.me', { echo }), call('pcs.me', { echo: 'short' })])
  expect([long === echo, desktop.echoed[1]]).toEqual([true, 'short'])

  // Once a resume credential is stored, the next connection after `closeAll` has to use it, which
  // the relay's record then shows.
  await until(() => credential()?.kind === 'resume')
  pcs.closeAll()
  await call('pcs.me')
  const seen = cloud.relay.seen.map(({ text }) => text).join('\n')
  expect(seen.includes('"credentialKind":"resume"')).toBe(true)
  // Method names, event names, contents, PC names and tokens must not appear in anything that
  // passed through the relay.
  expect(seen.match(/pcs\.me|project\.changed|top secret|데스크톱|deviceToken/)).toBeNull()
})

test.for(['resume', 'invite'])(
  'with the line cut at any step (%s), a change is made once and answered, and the line comes back',
  { timeout: 60_000 },
  async (way) => {
    const { cloud, desktop, pcs, pair, call, untilReached, credential } = await twoPcs()
    await pair()
    await untilReached()
    let step = 0
    // Each round cuts the line one message later than the round before. The loop ends with the
    // first round that has too few messages to reach its cut, so every step of the exchange was
    // tried.
    for (let wasCut = true; wasCut; step++) {
      await until(() => credential()?.kind === 'resume')
      pcs.closeAll()
      // Waits until the old lines are gone, so that the count below starts with the first message
      // of a new connection.
      await until(() => cloud.relay.count('data') + cloud.relay.count('connect') === 0)
      // Without its credentials the relay cannot resume, so the PCs have to connect again by an
      // invite.
      if (way === 'invite') cloud.relay.forgetCredentials()
      let before = step
      // Control messages pass uncounted. With `step` 2, `before` goes 2, 1, 0: two messages pass
      // and the third is cut, which leaves `before` at -1.
      cloud.relay.intercept(({ kind, text }, line) =>
        kind !== 'control' && before-- === 0 ? line.cut() : line.pass(text),
      )
      if (way === 'invite') await untilReached()
      const outcome = await call('project.star', { echo: step })
      cloud.relay.intercept(null)
      // A negative count means that the cut took place. If just two messages came in round 2,
      // `before` is still 0 and the loop ends.
      wasCut = before < 0
      expect(outcome).toBe(step)
      await untilReached()
    }
    expect(step).toBeGreaterThan(15)
    // The numbers 0 to `step` - 1, each once and in order: no change was lost or made twice by a
    // repeated call.
    expect(desktop.echoed).toEqual([...Array(step).keys()])
    expect(desktop.asked).toHaveLength(1)
  },
)

test.for([1, -1])(
  'PCs whose clocks are an hour off (%i) pair, find each other on and stay signed in',
  async (way) => {
    const { cloud, desktop, pair, pcs, call } = await twoPcs({ clockShiftMs: way * 3_600_000 })
    expect(await pair()).toMatchObject({ kind: 'paired' })
    expect(await call('pcs.me')).toMatchObject({ name: '데스크톱' })
    // Both PCs count as on now but no longer 100 seconds later, so the time they were last seen is
    // judged correctly despite the shifted clock.
    expect((await pcs.list()).pcs.map((row) => [isOn(row), isOn(row, Date.now() + 100_000)])).toEqual([
      [true, false],
      [true, false],
    ])
    // The expiry must be in this PC's own time. Taken unchanged from the cloud's clock it would be
    // an hour off, far beyond the 20 seconds allowed.
    expect(
      Math.abs(Number(desktop.asked[0]?.expiresAt) - Date.now() - cloud.settings.pairingLifeMs),
    ).toBeLessThan(20_000)
    // A wrongly read expiry would make a PC refresh its session early.
    expect(cloud.traffic.received('refresh')).toEqual([])
  },
)

test('after a restart of the relay both come back, and the page is told to load again', async () => {
  const { cloud, desktop, laptop, pair, untilReached, credential } = await twoPcs()
  await pair()
  await untilReached()
  await until(() => credential()?.kind === 'resume')
  // Holds back the desktop's new token, so that the laptop returns to the relay first and finds
  // the host offline.
  const desktopsToken = holdAnswer(cloud, 'relay-token')
  cloud.relay.drop()
  await until(() => laptop.events.some((event) => event.type === 'state' && event.state === 'host-offline'))
  desktopsToken.release()
  await untilReached()
  // The laptop is told of a change though no project was changed here: it may have missed events
  // while the line was down.
  expect(laptop.events).toContainEqual({
    type: 'event',
    pcId: desktop.id,
    event: { type: 'project.changed' },
  })
})

test('a revoked PC is refused and forgets the pairing; one that unpairs tells the cloud', async () => {
  const { cloud, desktop, laptop, pcs, pair, call, untilReached, credential } = await twoPcs()
  const deviceId = () => String(desktop.host.status().devices[0]?.id)
  await pair()
  await untilReached()
  await desktop.host.revoke(deviceId())
  // The refusal removes the whole entry, not just its credential, so a new pairing is needed.
  await until(() => credential() === undefined)
  expect(laptop.events.findLast(({ type }) => type === 'state')).toMatchObject({ state: 'needs-approval' })
  await expect(call('pcs.me')).rejects.toThrow('PC에 연결하지 않았어요')

  await pair()
  await untilReached()
  // Read before unpairing, to compare it with the device that the cloud is told to revoke.
  const second = deviceId()
  await pcs.unpair(desktop.id)
  expect(credential()).toBeUndefined()
  expect(cloud.traffic.received('pairing_revoke').at(-1)?.body).toEqual({ pc: desktop.id, device_id: second })
})

test.for(['stays', 'is started again'])(
  'a PC that was off when the credential ran out is reached once it is on, with nobody asked, when the other %s',
  async (other) => {
    const { cloud, desktop, laptop, pcs, pair, untilReached, credential } = await twoPcs()
    await pair()
    await untilReached()
    await until(() => credential()?.kind === 'resume')
    cloud.relay.forgetCredentials()
    await desktop.host.setEnabled(false)
    // Null, not undefined: the laptop drops the credential that ran out but keeps the pairing.
    await until(() => credential() === null)
    if (other === 'is started again') {
      // Closing the lines and connecting anew stands for a restart of the laptop.
      pcs.closeAll()
      await pcs.connect(desktop.id)
    }

    await desktop.host.setEnabled(true)
    await until(() => fields(laptop.events.findLast(({ type }) => type === 'state')).state === 'connected')
    expect(laptop.events).not.toContainEqual({ type: 'state', pcId: desktop.id, state: 'needs-approval' })
    // The one request is that of the first pairing; coming back asked nobody again.
    expect(desktop.asked).toHaveLength(1)
  },
)

// Each row names a step, whether the line is cut before or after it, and how the pairing then
// ends.
test.for([
  ['pairing_request', 'before', 'failed'],
  ['pairing_poll', 'after', 'paired'],
  ['relay-token', 'after', 'paired'],
  ['invite-created', 'after', 'host-failed'],
  ['pairing_answer', 'before', 'expired'],
  ['pairing_answer', 'after', 'paired'],
  ['pairing_status', 'after', 'paired'],
] as const)(
  'a pairing cut at %s (%s) ends as "%s" and can be asked for again',
  async ([where, cut, kind]) => {
    const { cloud, pair, untilReached } = await twoPcs()
    cloud.traffic.next(where, { cut })
    // A step may be a request to the cloud or a message on a relay line, so the cut is prepared in
    // both places.
    cloud.relay.intercept(({ text }, line) => (text.includes(`"${where}"`) ? line.cut() : line.pass(text)))
    // Not awaited yet, because the clock may have to move while the pairing is under way.
    const first = pair()
    if (kind === 'expired') {
      await until(() => cloud.traffic.received(where).length)
      // Fakes only the date, so timers go on running while the pairing passes its end.
      vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + cloud.settings.pairingLifeMs })
      onTestFinished(() => void vi.useRealTimers())
    }
    expect(await first).toMatchObject({ kind })

    cloud.relay.intercept(null)
    expect(await pair()).toMatchObject({ kind: 'paired' })
    await untilReached()
  },
)

test("a phone pairs, carries 5 MB and resumes; another account's phone gets nowhere", async () => {
  const { cloud, desktop } = await twoPcs()
  await expect(createPhone(cloud, { email: 'other@example.com' }).requestPairing(desktop.id)).rejects.toThrow(
    'unknown_pc',
  )
  const phone = createPhone(cloud)
  const { code, paired } = await phone.requestPairing(desktop.id)
  const pc = await paired()
  expect(desktop.asked).toMatchObject([{ code, label: '내 휴대폰' }])

  const first = await phone.connect(pc)
  // Six bytes in UTF-8, 850,000 times: about 5 MB.
  const echo = '사진'.repeat(850_000)
  expect((await first.call('pcs.me', { echo })) === echo).toBe(true)
  await first.close()
  const second = await phone.connect(pc)
  expect([second.credentialKind, await second.call('project.list')]).toMatchObject([
    'resume',
    { projects: [] },
  ])

  // Revoking ends the open line and also refuses a new one with the same pairing.
  await desktop.engine.call('remote.revoke', { id: pc.relayDeviceId })
  await second.closed
  await expect(phone.connect(pc)).rejects.toMatchObject({ code: 4403 })
})
