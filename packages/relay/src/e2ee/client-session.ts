import { randomBytes } from 'node:crypto'
import { decodeCanonicalB64, equalBytes, toB64 } from '../bytes'
import { boxKeyPair, KEY_LENGTH, type KeyPair } from '../crypto/box'
import { Channel } from './channel'
import {
  CAPABILITIES,
  type E2EEHello,
  HANDSHAKE_NONCE_LENGTH,
  ROLES,
  validateMobileE2EEV2Handshake,
} from './handshake'
import { agreeOnKeys } from './key-schedule'

/** The connecting side: send `hello`, accept the host's "ready", then encrypt and decrypt. */
export class ClientE2EESession {
  readonly hello: E2EEHello
  readonly #secretKey: Uint8Array
  #channel: Channel | undefined
  #transcriptHashB64 = ''

  constructor(
    relayHostId: string,
    keys: KeyPair = boxKeyPair(),
    clientNonce: Uint8Array = randomBytes(HANDSHAKE_NONCE_LENGTH),
  ) {
    this.#secretKey = keys.secretKey
    this.hello = {
      type: 'e2ee_hello',
      v: 2,
      clientPublicKeyB64: toB64(keys.publicKey),
      clientNonceB64: toB64(clientNonce),
      capabilities: CAPABILITIES,
      context: { ...ROLES, transport: 'relay', relayHostId },
    }
  }

  get transcriptHashB64(): string {
    return this.#transcriptHashB64
  }

  /** Accepts only the host key that was stored when pairing. */
  async acceptReady(ready: unknown, expectedDesktopKeyB64: string): Promise<boolean> {
    const handshake = validateMobileE2EEV2Handshake(this.hello, ready)
    const expectedKey = decodeCanonicalB64(expectedDesktopKeyB64, KEY_LENGTH)
    if (!handshake || !expectedKey || !equalBytes(handshake.desktopPublicKey, expectedKey)) return false
    const schedule = await agreeOnKeys(handshake, expectedKey, this.#secretKey)
    if (!schedule) return false
    this.#channel = new Channel(schedule, 'mobile-to-desktop')
    this.#transcriptHashB64 = toB64(schedule.transcriptHash)
    return true
  }

  sealText(text: string): string {
    return this.#readyChannel().sealText(text)
  }

  sealTextInSteps(text: string): Promise<string> {
    return this.#readyChannel().sealTextInSteps(text)
  }

  openText(frameB64: string): string | undefined {
    return this.#readyChannel().openText(frameB64)
  }

  #readyChannel(): Channel {
    if (!this.#channel) throw new Error('E2EE v2 session is not ready')
    return this.#channel
  }
}
