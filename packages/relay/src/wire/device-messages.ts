/*
 * Builds the message a device sends first and defines how the relay's reply is checked. The reply
 * is told apart by `ok` and then by `credentialKind`, and its variants are strict, so an extra
 * field makes the parse fail.
 */
import { z } from 'zod'
import { EpochMs } from './limits'

/** A device's first message, with its invite or resume token. */
export const encodeRelayAuth = (token: string): string => JSON.stringify({ type: 'relay-auth', v: 1, token })

const type = z.literal('relay-hello')
const accepted = { type, ok: z.literal(true), leaseExpiresAt: EpochMs }

/** The relay's reply to the device's first message. */
export const RelayPhoneHello = z.union([
  z.strictObject({ type, ok: z.literal(false), code: z.int().min(4000).max(4999) }),
  z.strictObject({ ...accepted, credentialKind: z.literal('invite') }),
  z.strictObject({
    ...accepted,
    credentialKind: z.literal('resume'),
    acceptedCredentialVersion: z.int().min(1),
    acceptedAs: z.enum(['current', 'grace']),
    resumeExpiresAt: EpochMs,
    graceExpiresAt: EpochMs.optional(),
  }),
])
export type RelayPhoneHello = z.infer<typeof RelayPhoneHello>

/**
 * Not strict, unlike the hello: unknown fields are dropped here instead of failing the parse.
 */
export const RelayMoved = z.object({ type: z.literal('relay-moved'), cellUrl: z.string() })
export type RelayMoved = z.infer<typeof RelayMoved>
