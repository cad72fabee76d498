/*
 * Describes the JSON that a host and the relay exchange: the token and assignment responses, the
 * hello and challenge of the handshake, and the control messages. The static types are inferred
 * from the schemas, so a change to a schema changes both. Plain objects drop unknown fields, while
 * those built by `replySchema` keep them and carry a `reqId`.
 */
import { z } from 'zod'
import { EpochMs, WholeNumber } from './limits'

export const RelayTokenResponse = z.object({ relayToken: z.string().min(1), expiresAt: EpochMs })
export type RelayToken = z.infer<typeof RelayTokenResponse>

export const AssignmentResponse = z.object({ cellUrl: z.string(), assignmentEpoch: WholeNumber })
export type Assignment = z.infer<typeof AssignmentResponse>

export const encodeHostHello = (hello: {
  relayHostId: string
  assignmentEpoch: number
  hostPublicKeyB64: string
  appVersion: string
}): string => JSON.stringify({ type: 'host-hello', v: 1, ...hello })

export const HostChallengeMessage = z.object({
  type: z.literal('host-challenge'),
  challengeId: z.string(),
  relayEphemeralPublicKeyB64: z.string(),
  nonceB64: z.string(),
  ciphertextB64: z.string(),
  expiresAt: EpochMs,
})
export type HostChallengeMessage = z.infer<typeof HostChallengeMessage>

const Connection = z.object({
  connId: z.string(),
  connTicket: z.string(),
  kind: z.string(),
  relayDeviceId: z.string(),
})

/**
 * An entry of `pendingConns` may lack `kind` and `relayDeviceId`, which `conn-open` must have.
 * Code that handles both has to allow for their absence.
 */
export const HostHelloAckMessage = z.object({
  type: z.literal('host-hello-ack'),
  generation: WholeNumber,
  pendingConns: z.array(Connection.partial({ kind: true, relayDeviceId: true })),
})
export type HostHelloAckMessage = z.infer<typeof HostHelloAckMessage>

export const ConnOpenMessage = Connection.extend({
  type: z.literal('conn-open'),
  attachDeadlineMs: WholeNumber,
})
export type ConnOpenMessage = z.infer<typeof ConnOpenMessage>

/**
 * `t` may be negative or a fraction, unlike a `WholeNumber`.
 */
export const PingMessage = z.object({ type: z.literal('ping'), t: z.number() })

export const DrainMessage = z.object({ type: z.literal('drain') })

/** Unknown fields are kept, since some replies are passed on to the device. */
const replySchema = <Type extends string>(type: Type) =>
  z.looseObject({ type: z.literal(type), reqId: z.string() })

/**
 * `extend` keeps the schema loose, so unknown fields survive here too.
 */
export const ControlErrorMessage = replySchema('control-error').extend({ code: z.string() })
export const InviteCreatedMessage = replySchema('invite-created').extend({
  inviteToken: z.string(),
  expiresAt: EpochMs,
})
/**
 * Here only `type` and `reqId` are checked. Other fields stay on the parsed object unchecked.
 */
export const DeviceRevokedMessage = replySchema('device-revoked')
export const DeviceCredentialInstalledMessage = replySchema('device-credential-installed')
export const InstallStatusResultMessage = replySchema('install-status-result')
export const ResumeConfirmedMessage = replySchema('resume-confirmed')
