// An exception that escapes from a socket's listener would crash the application, and fails these tests.
import { PhoneLink } from '@pelmoria/stand-ins/phone'
import { assert, expect, test } from 'vitest'
import { testPc, until } from '../../testing/test-pc'
import { boxKeyPair, ClientE2EESession, HostE2EESession, toB64 } from '..'

const DAMAGES = 10_000
/** Each connection needs a full handshake, which takes time. */
const DAMAGED_LINKS = 60

/**
 * `undefined` makes `JSON.stringify` leave the key out, so it stands for a missing member. `{
 * toString: 1 }` throws when something turns it into a string.
 */
const ODD_VALUES: unknown[] = [
  undefined,
  null,
  true,
  -1,
  0.5,
  2 ** 53 - 1,
  1e300,
  '',
  '..',
  '#?/',
  '\ud800',
  'x'.repeat(20_000),
  [],
  {},
  { toString: 1 },
]

/** Damages messages at random, but the same way in every run. */
const vandal = () => {
  let seed = 1
  const below = (limit: number) => {
    // From 1 the seed goes to 48271, then to 182605794. The modulus is prime, so the seed never
    // reaches 0 and sticks there, and the products stay below 2 ** 53, where numbers are exact.
    seed = (seed * 48_271) % 2_147_483_647
    return seed % limit
  }
  const pick = <T>(list: T[]) => list[below(list.length)] as T
  const text = (whole: string) => {
    const at = below(whole.length - 4) // the last base64 characters may change without changing the bytes
    // Leaves out the present character, so that a replacement is always a real change.
    const other = pick([...'AZaz09+/=-"{\0가'].filter((char) => char !== whole[at]))
    // The four choices cut the text off at this place, drop one character, replace it, or insert
    // one before it.
    return (
      whole.slice(0, at) +
      pick(['', whole.slice(at + 1), other + whole.slice(at + 1), other + whole.slice(at)])
    )
  }
  const member = (record: object) =>
    JSON.stringify({ ...record, [pick(Object.keys(record))]: pick(ODD_VALUES) })
  return { pick, text, member }
}

test('no damaged frame opens or moves the counter', async () => {
  const { secretKey, publicKey } = boxKeyPair()
  const relayHostId = 'a'.repeat(16)
  const client = new ClientE2EESession(relayHostId)
  const host = await HostE2EESession.create({ hello: client.hello, hostSecretKey: secretKey, relayHostId })
  assert(host && (await client.acceptReady(host.ready, toB64(publicKey))))
  const damage = vandal()
  for (let count = 0; count < DAMAGES; count++) {
    const text = 'x'.repeat(count % 100)
    const frame = client.sealText(text)
    assert.isUndefined(host.openText(damage.text(frame)))
    // The genuine frame has to open right after its damaged copy was refused, which shows that the
    // refusal did not use up its number.
    assert.equal(host.openText(frame), text)
  }
})

test('damage at any step of a link ends that link alone', async () => {
  const { pair, relay, engine, states } = await testPc()
  const bystander = await PhoneLink.open(await pair())
  const paired = await pair()
  const damage = vandal()
  for (let count = 0; count < DAMAGED_LINKS; count++) {
    // the number of messages before the damaged one, which is the hello, the authentication or the request
    let untilDamage = count % 3
    // The count goes down only for data messages on their way out, because `&&` stops before it
    // for others. With 2, two messages pass and the third is damaged; after that the count is
    // negative and the rest pass.
    relay.intercept(({ kind, way, text }, { pass }) =>
      pass(kind === 'data' && way === 'out' && untilDamage-- === 0 ? damage.text(text) : text),
    )
    await expect(PhoneLink.open(paired).then((link) => link.call('session.send'))).rejects.toThrow()
  }
  relay.intercept(null)
  await bystander.call('project.list')
  // The one data connection left is the bystander's.
  await until(() => relay.count('data') === 1)
  expect([engine.calls, engine.listeners.size, states]).toEqual([
    ['project.list'],
    1,
    ['connecting', 'online'],
  ])
})

test('damaged control messages end at most the control link, which comes back', async () => {
  const { pair, relay, host, cloud } = await testPc({ retryDelayMs: () => 0 })
  cloud.settings.record = false
  const paired = await pair()
  const bystander = await PhoneLink.open(paired)
  const damage = vandal()
  const messages = [
    { type: 'ping', t: 1 },
    {
      type: 'conn-open',
      connId: 'c',
      connTicket: 't',
      kind: 'resume',
      relayDeviceId: 'd',
      attachDeadlineMs: 9,
    },
    { type: 'control-error', reqId: 'r', code: 'no' },
    { type: 'invite-created', reqId: 'r', inviteToken: 't', expiresAt: 1 },
    { type: 'host-hello-ack', generation: 1, pendingConns: [] },
    {
      type: 'host-challenge',
      challengeId: 'c',
      relayEphemeralPublicKeyB64: '',
      nonceB64: '',
      ciphertextB64: '',
      expiresAt: 1,
    },
  ]
  for (let sent = 0; sent < DAMAGES; ) {
    const { control } = await host.online()
    do relay.sendToHosts(damage.member(damage.pick(messages)))
    while (++sent % 500)
    // Would reject if one of the 500 messages just sent had ended this connection, since it asks
    // the same client.
    await control.createInvite('dev_next')
    // None of the three is valid JSON, so this time the link has to end. The next round waits for
    // a new one, 20 rounds in all.
    relay.sendToHosts(damage.pick(['{"type":', '', 'x'.repeat(70_000)]))
    await until(() => !control.isLive)
  }
  await host.online()
  expect(await bystander.call('project.list')).toEqual({})
  expect(await (await PhoneLink.open(paired)).call('project.list')).toEqual({})
})
