// Here both ends run our own code. The host's tests also check the encryption with a stand-in phone that shares no code
// with this folder.
import nacl from 'tweetnacl'
import { assert, expect, test } from 'vitest'
import { concat, toB64, utf8 } from '../bytes'
import { boxKeyPair } from '../crypto'
import { ClientE2EESession, encodeE2EEAuth, HostE2EESession, parseE2EEAuth } from '.'
import { sealMobileE2EEV2Frame } from './frame'
import { encodeMobileE2EEV2Transcript, ROLES, validateMobileE2EEV2Handshake } from './handshake'

const relayHostId = 'a'.repeat(16)
const hostKeys = boxKeyPair()
const hostKeyB64 = toB64(hostKeys.publicKey)
const ZERO_KEY = toB64(new Uint8Array(32))

const answer = (hello: unknown) =>
  HostE2EESession.create({ hello, hostSecretKey: hostKeys.secretKey, relayHostId })

const greet = async () => {
  const client = new ClientE2EESession(relayHostId)
  const host = await answer(client.hello)
  assert(host)
  return { client, host }
}

test('each frame opens once, in its turn, at the other end only', async () => {
  const { client, host } = await greet()
  expect(await client.acceptReady(host.ready, hostKeyB64)).toBe(true)
  expect(client.transcriptHashB64).toBe(host.transcriptHashB64)
  const [first, second] = [client.sealText(''), client.sealText('\ufeff안녕 😀')]
  expect(first).toHaveLength(112)
  expect(client.openText(first)).toBeUndefined()
  expect([second, first, first, second].map((frame) => host.openText(frame))).toEqual([
    undefined,
    '',
    undefined,
    '\ufeff안녕 😀',
  ])
  expect(client.openText(host.sealText('답'))).toBe('답')
  expect(client.openText(toB64(host.seal(utf8('x'), 'binary')))).toBeUndefined()
})

test('a frame is laid out as nonce, then the secret box of header and payload', () => {
  const sessionId = Uint8Array.from({ length: 32 }, (_, index) => index)
  const key = new Uint8Array(32).fill(7)
  const seal = (counter: bigint) =>
    sealMobileE2EEV2Frame({
      payload: utf8('x'),
      key,
      sessionId,
      direction: 'desktop-to-mobile',
      payloadKind: 'text',
      counter,
    })
  const nonce = Buffer.from('000102030405060708090a0b020100000000000000000005', 'hex')
  const header = concat(sessionId, Buffer.from('01000000000000000005', 'hex'))
  expect(seal(5n)).toEqual(concat(nonce, nacl.secretbox(concat(header, utf8('x')), nonce, key)))
  expect(seal(2n ** 64n - 1n)).toHaveLength(83)
  expect(() => seal(2n ** 64n)).toThrow('Invalid E2EE v2 counter: 18446744073709551616')
})

test('the transcript has 1347 bytes over the relay and 1317 directly', async () => {
  const { client, host } = await greet()
  const lengthWith = (change: object) => {
    const handshake = validateMobileE2EEV2Handshake(
      { ...client.hello, ...change },
      { ...host.ready, ...change },
    )
    return handshake && encodeMobileE2EEV2Transcript(handshake).length
  }
  expect(lengthWith({})).toBe(1347)
  expect(lengthWith({ context: { transport: 'direct', ...ROLES } })).toBe(1317)
  expect(lengthWith({ context: { transport: 'direct', ...ROLES, relayHostId } })).toBeUndefined()
})

test.each([
  { extra: 1 },
  { v: '2' },
  { capabilities: { framing: [2, 3], payloadKinds: ['text', 'binary'] } },
  { capabilities: { framing: [2], payloadKinds: ['binary', 'text'] } },
  { context: { ...ROLES, transport: 'direct' } },
  { context: { ...ROLES, transport: 'relay', relayHostId: 'b'.repeat(16) } },
  { clientNonceB64: 'A'.repeat(43) },
  { clientNonceB64: `${'A'.repeat(42)}B=` },
  { clientPublicKeyB64: ZERO_KEY },
])('the host refuses a hello with %j', async (change) => {
  expect(await answer({ ...new ClientE2EESession(relayHostId).hello, ...change })).toBeUndefined()
})

test.each([
  { selection: { framing: [2], payloadKinds: ['text', 'binary'] } },
  { clientNonceB64: ZERO_KEY },
  { desktopPublicKeyB64: toB64(boxKeyPair(new Uint8Array(32)).publicKey) },
  { context: { ...ROLES, transport: 'direct' } },
])('the client refuses a ready with %j', async (change) => {
  const { client, host } = await greet()
  expect(await client.acceptReady({ ...host.ready, ...change }, hostKeyB64)).toBe(false)
  expect(() => client.sealText('x')).toThrow('E2EE v2 session is not ready')
})

test('a changed nonce passes the check, but no frame opens', async () => {
  const { client, host } = await greet()
  expect(await client.acceptReady({ ...host.ready, desktopNonceB64: ZERO_KEY }, hostKeyB64)).toBe(true)
  expect(host.openText(client.sealText('x'))).toBeUndefined()
})

test.each([
  [encodeE2EEAuth('hash', 'token'), 'token'],
  ['{"deviceToken":"token","v":2,"transcriptHashB64":"hash","type":"e2ee_auth"}', 'token'],
  [encodeE2EEAuth('other', 'token'), undefined],
  [encodeE2EEAuth('hash', ''), undefined],
  [encodeE2EEAuth('hash', 't'.repeat(257)), undefined],
])('reads authentication %#', (text, token) => {
  expect(parseE2EEAuth(text, 'hash')).toBe(token)
})
