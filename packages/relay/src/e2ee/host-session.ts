import { randomBytes } from 'node:crypto'
import { fields } from '@pelmoria/contract'
import { toB64 } from '../bytes'
import { boxKeyPair } from '../crypto/box'
import { Channel } from './channel'
import { type E2EEReady, HANDSHAKE_NONCE_LENGTH, SELECTION, validateMobileE2EEV2Handshake } from './handshake'
import { agreeOnKeys, type E2EEKeySchedule } from './key-schedule'

interface HostSessionOptions {
  hello: unknown
  hostSecretKey: Uint8Array
  relayHostId: string
}

/** The accepting side: send `ready`, then encrypt and decrypt. */
export class HostE2EESession extends Channel {
  readonly ready: E2EEReady
  readonly transcriptHashB64: string

  /** Undefined for a hello that is malformed or meant for another PC. */
  static async create({
    hello,
    hostSecretKey,
    relayHostId,
  }: HostSessionOptions): Promise<HostE2EESession | undefined> {
    const { context, clientNonceB64 } = fields(hello)
    if (fields(context).transport !== 'relay' || fields(context).relayHostId !== relayHostId) return undefined
    const handshake = validateMobileE2EEV2Handshake(hello, {
      type: 'e2ee_ready',
      v: 2,
      desktopPublicKeyB64: toB64(boxKeyPair(hostSecretKey).publicKey),
      clientNonceB64,
      desktopNonceB64: toB64(randomBytes(HANDSHAKE_NONCE_LENGTH)),
      selection: SELECTION,
      context,
    })
    if (!handshake) return undefined
    const schedule = await agreeOnKeys(handshake, handshake.clientPublicKey, hostSecretKey)
    return schedule && new HostE2EESession(handshake.ready, schedule)
  }

  private constructor(ready: E2EEReady, schedule: E2EEKeySchedule) {
    super(schedule, 'desktop-to-mobile')
    this.ready = ready
    this.transcriptHashB64 = toB64(schedule.transcriptHash)
  }
}
