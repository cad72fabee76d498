/*
 * Compares the box functions with a published example and with tweetnacl, which serves as the
 * independent library. Random keys and data are sealed on one side and opened on the other, so an
 * error shared by our own seal and open would still show. The long variant must give the same
 * bytes as the ordinary secretbox.
 */
import { randomBytes } from 'node:crypto'
import nacl from 'tweetnacl'
import { expect, test } from 'vitest'
import { copy, toB64 } from '../bytes'
import { boxKeyPair, boxSharedKey, pcSeal, sealSecretBox } from './box'
import { openLongBox, sealLongBox } from './long-box'

const hex = (text: string) => copy(Buffer.from(text, 'hex'))

test('the example of "Cryptography in NaCl", whose keys are those of RFC 7748', () => {
  const alice = boxKeyPair(hex('77076d0a7318a57d3c16c17251b26645df4c2f87ebc0992ab177fba51db92c2a'))
  expect(alice.publicKey).toEqual(hex('8520f0098930a754748b7ddcb43ef75a0dbf3a0d26381af4eba4a98eaa9b4e6a'))
  const key = boxSharedKey(
    hex('de9edb7d7b7dc1b4d35b61c2ece435373f8343c85b78674dadfc7e146f882b4f'),
    alice.secretKey,
  )
  expect(key).toEqual(hex('1b27556473e985d462cd51197a9a46c76009549eac6474f206c4ee0844f68389'))
  const message = hex(
    'be075fc53c81f2d5cf141316ebeb0c7b5228c52a4c62cbd44b66849b64244ffce5ecbaaf33bd751a1ac728d45e6c6129' +
      '6cdc3c01233561f41db66cce314adb310e3be8250c46f06dceea3a7fa1348057e2f6556ad6b1318a024a838f21af1fde' +
      '048977eb48f59ffd4924ca1c60902e52f0a089bc76897040e082f937763848645e0705',
  )
  const box = sealSecretBox(message, hex('69696ee955b62b73cd62bda875fc73d68219e0036b7a0b37'), key)
  // These 24 bytes are the 16-byte tag and the first 8 encrypted bytes. The tag is computed over
  // all encrypted bytes, so the rest of the message is covered as well.
  expect(box.slice(0, 24)).toEqual(hex('f3ffc7703f9400e52a7dfb4b3d3305d98e993b9f48681273'))
})

// The cipher stream spends its first 32 bytes on the authentication key, so 32 bytes of text just
// fill the first 64-byte block and 33 need a second one. With 0 bytes the box is only the tag.
test.each([0, 1, 32, 33, 5000])('boxes of %i bytes pass both ways with an independent library', (length) => {
  const [ours, theirs] = [boxKeyPair(), nacl.box.keyPair()]
  const plain = copy(randomBytes(length))
  const { seal, open } = pcSeal(ours.secretKey)
  const { box, nonce } = seal(plain, toB64(theirs.publicKey))
  expect(nacl.box.open(box, nonce, ours.publicKey, theirs.secretKey)).toEqual(plain)
  // Both sides derive the same shared key, so the same nonce and plaintext can be used for the
  // opposite direction.
  expect(
    open(nacl.box(plain, nonce, ours.publicKey, theirs.secretKey), nonce, toB64(theirs.publicKey)),
  ).toEqual(plain)
})

// `seal` lets the error of a bad key through, while `open` derives the key inside
// `undefinedOnError` and so reports it like a forged box.
test.each(['!', toB64(randomBytes(31)), toB64(new Uint8Array(32))])(
  'a bad peer key neither seals nor opens (%#)',
  (peer) => {
    const { seal, open } = pcSeal(boxKeyPair().secretKey)
    expect(() => seal(new Uint8Array(1), peer)).toThrow()
    expect(open(new Uint8Array(17), new Uint8Array(24), peer)).toBeUndefined()
  },
)

// 600,000 bytes take three steps of 262,144, so the block counter must continue correctly, at 4096
// for the second step. With 63 bytes the text crosses the first cipher block.
test.each([0, 63, 600_000])('a long box of %i bytes is that of an independent library', async (length) => {
  const [plain, nonce, key] = [length, 24, 32].map((size) => copy(randomBytes(size))) as [
    Uint8Array,
    Uint8Array,
    Uint8Array,
  ]
  const box = nacl.secretbox(plain, nonce, key)
  expect(Buffer.compare(await sealLongBox(plain, nonce, key), box)).toBe(0)
  expect(Buffer.compare((await openLongBox(box, nonce, key)) ?? box, plain)).toBe(0)
  // Inverts every bit of the last byte, e.g. 5 becomes -6, which is stored as 250. For length 0
  // that byte belongs to the tag.
  box[box.length - 1] = ~(box.at(-1) ?? 0)
  expect(await openLongBox(box, nonce, key)).toBeUndefined()
})
