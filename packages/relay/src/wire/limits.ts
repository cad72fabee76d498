import { z } from 'zod'

export const RELAY_LIMITS = {
  hostAttachDeadlineMs: 10_000,
  controlSilenceTimeoutMs: 60_000,
  controlMessageBytes: 64 * 1024,
  /** A chat message with pictures can have 6.7 MB. */
  dataMessageBytes: 8 * 1024 * 1024,
} as const

/** Sent when the control connection is opened. The relay requires none yet. */
export const RELAY_HOST_CAPABILITY_HEADERS: Readonly<Record<string, string>> = {}

export const RELAY_CLOSE_CODE = { PROTOCOL: 4401, BAD_OUTER_CREDENTIAL: 4403, HOST_OFFLINE: 4404 } as const

/** Tells the relay why the host closes a data link. Devices do not read it. */
export const HOST_CLOSE_REASON = {
  protocol: 'protocol',
  unauthorized: 'unauthorized',
  revoked: 'revoked',
  silent: 'silent',
  stopped: 'stopped',
} as const

/** Tells the relay why a device closes its socket. */
export const WEB_CLOSE_REASON = {
  handshakeTimeout: 'handshake-timeout',
  handshakeFailed: 'handshake-failed',
  relayMoved: 'relay-moved',
  hostKeyMismatch: 'host-key-mismatch',
  unauthorized: 'unauthorized',
  silent: 'silent',
  clientClosed: 'client-closed',
} as const

export const BASE64URL_16 = /^[A-Za-z0-9_-]{16}$/
export const BASE64URL_43 = /^[A-Za-z0-9_-]{43}$/

/** From 0 to 2^53-1. */
export const WholeNumber = z.int().min(0)

/** Milliseconds since 1970. */
export const EpochMs = WholeNumber
