/*
 * Plays the phone's part in an encrypted session with a PC. The handshake creates a fresh key pair
 * and nonce for the hello, then checks the PC's reply and hashes what both sides said into a
 * transcript. The keys derived from this go to a cipher that seals and opens frames. Both
 * directions count their frames, so these must be opened in the order of sending, without gaps or
 * repeats.
 */
import { hkdfSync, randomBytes } from 'node:crypto'
import nacl from 'tweetnacl'
import { base64, namedFields, sha256, uint32, uint64, unbase64, withLength } from './bytes'

const PROTOCOL = 'zelk-mobile-e2ee'
const PAYLOAD_KINDS = ['text', 'binary']
/**
 * The direction is also the index of its key in the derived bytes, and a byte in the nonce and
 * header, so both sides must use the same numbers.
 */
const TO_DESKTOP = 0
const TO_PHONE = 1
const TEXT = 0

/** Encrypts the phone's frames and decrypts the PC's. Each direction has its own key and counter. */
export interface Cipher {
  transcriptHashB64: string
  seal(text: string): string
  /** Throws unless the frame is the PC's next one. */
  open(frame: string): string
}

const createCipher = (keys: Buffer, transcriptHash: Buffer): Cipher => {
  // Of the 96 bytes, 0 to 31 are the key to the desktop, 32 to 63 the key to the phone, and the
  // rest the session ID.
  const sessionId = keys.subarray(64)
  const counters = { [TO_DESKTOP]: 0, [TO_PHONE]: 0 }
  // The counter advances even if opening then fails, so a rejected frame still uses up its number.
  // It also keeps nonces from repeating under one key. The nonce has 12 + 4 + 8 = 24 bytes, the
  // length that secretbox requires.
  const nextFrame = (direction: keyof typeof counters) => {
    const counter = uint64(counters[direction]++)
    return {
      key: keys.subarray(direction * 32, direction * 32 + 32),
      nonce: Buffer.concat([sessionId.subarray(0, 12), Buffer.of(2, direction, TEXT, 0), counter]),
      header: Buffer.concat([sessionId, Buffer.of(direction, TEXT), counter]),
    }
  }

  return {
    transcriptHashB64: base64(transcriptHash),
    seal(text) {
      const { key, nonce, header } = nextFrame(TO_DESKTOP)
      return base64(
        Buffer.concat([nonce, nacl.secretbox(Buffer.concat([header, Buffer.from(text)]), nonce, key)]),
      )
    },
    open(frame) {
      const { key, nonce, header } = nextFrame(TO_PHONE)
      const bytes = unbase64(frame)
      // A repeated, skipped or misdirected frame already differs in its nonce. For altered
      // contents, secretbox.open returns null.
      const plain = nonce.equals(bytes.subarray(0, 24)) && nacl.secretbox.open(bytes.subarray(24), nonce, key)
      // The encrypted header repeats the whole session ID, of which the nonce holds only the first
      // 12 bytes.
      if (!plain || !header.equals(plain.subarray(0, header.length))) throw new Error('a frame does not open')
      return Buffer.from(plain.subarray(header.length)).toString()
    },
  }
}

/** The phone's side of the handshake with a PC. */
export const startHandshake = (relayHostId: string, hostPublicKeyB64: string) => {
  const { publicKey, secretKey } = nacl.box.keyPair()
  const clientNonce = randomBytes(32)
  const context = {
    protocol: PROTOCOL,
    initiator: 'mobile',
    responder: 'desktop',
    transport: 'relay',
    relayHostId,
  }
  const hello = {
    type: 'e2ee_hello',
    v: 2,
    clientPublicKeyB64: base64(publicKey),
    clientNonceB64: base64(clientNonce),
    capabilities: { framing: [2], payloadKinds: PAYLOAD_KINDS },
    context,
  }

  /** Handles the PC's reply. It must match the expected text exactly, apart from its nonce. */
  const finish = (readyText: string): Cipher => {
    const { desktopNonceB64 } = JSON.parse(readyText)
    const expected = {
      type: 'e2ee_ready',
      v: 2,
      desktopPublicKeyB64: hostPublicKeyB64,
      clientNonceB64: hello.clientNonceB64,
      desktopNonceB64,
      selection: { framing: 2, payloadKinds: PAYLOAD_KINDS },
      context,
    }
    // This compares text, so the order of the fields, the spacing and any additional field matter
    // too. The PC's key must be the one given at the start.
    if (readyText !== JSON.stringify(expected))
      throw new Error(`unexpected answer to the hello: ${readyText}`)

    const hostKey = unbase64(hostPublicKeyB64)
    const desktopNonce = unbase64(desktopNonceB64)
    // A list is encoded as its count, then each item with its length: 4 + (4 + 4) + (4 + 6) = 22
    // bytes here.
    const kinds = Buffer.concat([uint32(PAYLOAD_KINDS.length), ...PAYLOAD_KINDS.map(withLength)])
    const withDirection = (direction: string, fields: Record<string, string | Uint8Array>) =>
      Object.fromEntries(
        Object.entries({
          ...fields,
          'context.protocol': context.protocol,
          'context.initiator': context.initiator,
          'context.responder': context.responder,
          'context.transport': context.transport,
          'context.relay-host-id': relayHostId,
        }).map(([name, value]) => [`${direction}.${name}`, value]),
      )
    // The hash depends on the names and the order of these fields, so moving or renaming one
    // changes all keys.
    const transcript = namedFields({
      domain: `${PROTOCOL}/v2/transcript`,
      ...withDirection('mobile-to-desktop', {
        type: hello.type,
        version: uint32(2),
        'client-public-key': publicKey,
        'client-nonce': clientNonce,
        'capabilities.framing': Buffer.concat([uint32(1), uint32(2)]),
        'capabilities.payload-kinds': kinds,
      }),
      ...withDirection('desktop-to-mobile', {
        type: expected.type,
        version: uint32(2),
        'desktop-public-key': hostKey,
        'client-nonce-echo': clientNonce,
        'desktop-nonce': desktopNonce,
        'selection.framing': uint32(2),
        'selection.payload-kinds': kinds,
      }),
    })
    const transcriptHash = sha256(transcript)
    const salt = sha256(`${PROTOCOL}/v2/salt\0`, clientNonce, desktopNonce)
    const info = Buffer.concat([Buffer.from(`${PROTOCOL}/v2/session\0`), transcriptHash])
    // The PC gets the same shared secret from its secret key and the phone's public key. Since the
    // info includes the transcript's hash, a different view of the handshake leads to other keys,
    // and frames won't open.
    const keys = hkdfSync('sha256', nacl.box.before(hostKey, secretKey), salt, info, 96)
    return createCipher(Buffer.from(keys), transcriptHash)
  }

  return { hello, finish }
}
