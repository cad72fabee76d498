// The two unencrypted messages that start a connection, and the transcript that ties the keys to them.
import { isDeepStrictEqual } from 'node:util'
import { fields } from '@pelmoria/contract'
import { concat, decodeCanonicalB64, uint32, utf8 } from '../bytes'
import { encodeFields, withLength } from '../crypto/transcript'
import { BASE64URL_16 } from '../wire'
import { isExactRecord } from './exact-record'

const MOBILE_E2EE_V2_TRANSCRIPT_DOMAIN = 'zelk-mobile-e2ee/v2/transcript'

export const HANDSHAKE_NONCE_LENGTH = 32
export const ROLES = { protocol: 'zelk-mobile-e2ee', initiator: 'mobile', responder: 'desktop' } as const
export const CAPABILITIES = { framing: [2], payloadKinds: ['text', 'binary'] } as const
export const SELECTION = { framing: 2, payloadKinds: ['text', 'binary'] } as const

type E2EEContext = typeof ROLES & { transport: 'relay' | 'direct'; relayHostId?: string }

export interface E2EEHello {
  type: 'e2ee_hello'
  v: 2
  clientPublicKeyB64: string
  clientNonceB64: string
  capabilities: typeof CAPABILITIES
  context: E2EEContext
}

export interface E2EEReady {
  type: 'e2ee_ready'
  v: 2
  desktopPublicKeyB64: string
  clientNonceB64: string
  desktopNonceB64: string
  selection: typeof SELECTION
  context: E2EEContext
}

export interface E2EEHandshake {
  hello: E2EEHello
  ready: E2EEReady
  clientPublicKey: Uint8Array
  desktopPublicKey: Uint8Array
  clientNonce: Uint8Array
  desktopNonce: Uint8Array
}

const isContext = (value: unknown): value is E2EEContext => {
  const { relayHostId } = fields(value)
  return typeof relayHostId === 'string' && BASE64URL_16.test(relayHostId)
    ? isDeepStrictEqual(value, { ...ROLES, transport: 'relay', relayHostId })
    : isDeepStrictEqual(value, { ...ROLES, transport: 'direct' })
}

const isHello = (value: unknown): value is E2EEHello =>
  isExactRecord(value, ['type', 'v', 'clientPublicKeyB64', 'clientNonceB64', 'capabilities', 'context']) &&
  value.type === 'e2ee_hello' &&
  value.v === 2 &&
  isDeepStrictEqual(value.capabilities, CAPABILITIES) &&
  isContext(value.context)

const isReadyFor = (hello: E2EEHello, value: unknown): value is E2EEReady =>
  isExactRecord(value, [
    'type',
    'v',
    'desktopPublicKeyB64',
    'clientNonceB64',
    'desktopNonceB64',
    'selection',
    'context',
  ]) &&
  value.type === 'e2ee_ready' &&
  value.v === 2 &&
  value.clientNonceB64 === hello.clientNonceB64 &&
  isDeepStrictEqual(value.selection, SELECTION) &&
  isDeepStrictEqual(value.context, hello.context)

export const validateMobileE2EEV2Handshake = (hello: unknown, ready: unknown): E2EEHandshake | undefined => {
  if (!isHello(hello) || !isReadyFor(hello, ready)) return undefined
  const [clientPublicKey, desktopPublicKey, clientNonce, desktopNonce] = [
    hello.clientPublicKeyB64,
    ready.desktopPublicKeyB64,
    hello.clientNonceB64,
    ready.desktopNonceB64,
  ].map((text) => decodeCanonicalB64(text, 32))
  if (!clientPublicKey || !desktopPublicKey || !clientNonce || !desktopNonce) return undefined
  return { hello, ready, clientPublicKey, desktopPublicKey, clientNonce, desktopNonce }
}

const encodeNumberList = (list: readonly number[]) => concat(uint32(list.length), ...list.map(uint32))

const encodeStringList = (list: readonly string[]) =>
  concat(uint32(list.length), ...list.map((text) => withLength(utf8(text))))

const messageFields = (direction: string, message: E2EEHello | E2EEReady, own: Record<string, Uint8Array>) =>
  Object.entries({
    type: utf8(message.type),
    version: uint32(message.v),
    ...own,
    'context.protocol': utf8(message.context.protocol),
    'context.initiator': utf8(message.context.initiator),
    'context.responder': utf8(message.context.responder),
    'context.transport': utf8(message.context.transport),
    'context.relay-host-id': utf8(message.context.relayHostId ?? ''),
  }).map(([name, value]): [string, Uint8Array] => [`${direction}.${name}`, value])

export const encodeMobileE2EEV2Transcript = ({ hello, ready, ...decoded }: E2EEHandshake): Uint8Array =>
  encodeFields([
    ['domain', utf8(MOBILE_E2EE_V2_TRANSCRIPT_DOMAIN)],
    ...messageFields('mobile-to-desktop', hello, {
      'client-public-key': decoded.clientPublicKey,
      'client-nonce': decoded.clientNonce,
      'capabilities.framing': encodeNumberList(hello.capabilities.framing),
      'capabilities.payload-kinds': encodeStringList(hello.capabilities.payloadKinds),
    }),
    ...messageFields('desktop-to-mobile', ready, {
      'desktop-public-key': decoded.desktopPublicKey,
      'client-nonce-echo': decoded.clientNonce,
      'desktop-nonce': decoded.desktopNonce,
      'selection.framing': uint32(ready.selection.framing),
      'selection.payload-kinds': encodeStringList(ready.selection.payloadKinds),
    }),
  ])
