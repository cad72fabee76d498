/*
 * Runs the control channel between the relay and one host over a single socket. The socket's text
 * handler is the state: it starts at the hello check, moves to the proof check, and then to
 * request handling. A wrong step on the way closes the socket. Requests read and change the host's
 * credentials and device connections, which the device side of the relay shares. Once active, the
 * link is the host's one control peer and replaces an earlier one.
 */
import { type Fields, fieldsOf } from '../http'
import type { CloudSettings } from '../settings'
import type { CloudState, RelayGrant } from '../state'
import { makeChallenge } from './challenge'
import type { Host } from './host'
import { CLOSE, type Peer } from './wire'

export const ASSIGNMENT_EPOCH = 1

const refused = (code: string) => ({ type: 'control-error', code })

/** Handlers for a host's requests by type. The reply gets the request's `reqId`. */
const REQUESTS: Record<string, (request: Fields, host: Host, settings: CloudSettings) => object> = {
  'invite-create': ({ relayDeviceId }, { credentials }, { inviteLifeMs, clockShiftMs }) => {
    const { inviteToken, expiresAt } = credentials.invite(String(relayDeviceId), inviteLifeMs)
    // The shift changes only the reported time, not the stored lifetime. The challenge's time is
    // shifted by the same amount.
    return { type: 'invite-created', inviteToken, expiresAt: expiresAt + clockShiftMs }
  },
  'device-revoke': ({ relayDeviceId }, { credentials, connections }) => {
    // Credentials go first, so a device that is cut off below cannot come back with its old
    // tokens. An unknown device ends here and no socket is closed.
    if (!credentials.revoke(String(relayDeviceId))) return refused('device_not_found')
    for (const { deviceId, device } of connections.values()) {
      if (deviceId === relayDeviceId) device.close(CLOSE.badCredential, 'revoked')
    }
    return { type: 'device-revoked' }
  },
  'device-credential-install': (request, { credentials, connections }) => {
    const basis = connections.get(String((request.authorization as Fields | undefined)?.basisConnId))
    // The new token hash is accepted only on the basis of an open connection of the same device. A
    // missing authorization looks up the key "undefined".
    if (!basis || basis.deviceId !== request.relayDeviceId) return refused('invalid_basis')
    credentials.install(basis.deviceId, String(request.newResumeTokenHash), request.reqId)
    return { type: 'device-credential-installed' }
  },
  'device-credential-install-status': ({ relayDeviceId, reqId }, { credentials }) => ({
    type: 'install-status-result',
    status: credentials.isInstalled(String(relayDeviceId), reqId) ? 'installed' : 'not-found',
  }),
  'device-resume-confirm': ({ basisConnId }, { credentials, connections }) => {
    const basis = connections.get(String(basisConnId))
    if (basis?.hello.credentialKind !== 'resume') return refused('invalid_basis')
    // A device accepted in grace still holds the previous token, so that token must stay valid.
    // The reply is the same in both cases.
    if (basis.hello.acceptedAs === 'current') credentials.confirm(basis.deviceId)
    return { type: 'resume-confirmed' }
  },
}

interface ControlLink {
  peer: Peer
  host: Host
  origin: string
  grant: RelayGrant
  token: string
}

/** Handles hello, challenge and proof, then pings and requests, until the host's token expires. */
export const serveControlLink = ({ settings, relayTokens }: CloudState, link: ControlLink): void => {
  const { peer, host, origin, grant } = link
  // An "auth-refresh" replaces this variable, and the ping timer reads it again at each tick.
  let { token } = link
  const refuse = () => {
    // Messages can still arrive while the socket closes, so they are ignored from here on.
    peer.onText = () => {}
    peer.close(CLOSE.protocol, 'protocol')
  }

  const onHello = (text: string) => {
    const hello = fieldsOf(text)
    const isValidHello =
      hello.type === 'host-hello' &&
      hello.v === 1 &&
      hello.assignmentEpoch === ASSIGNMENT_EPOCH &&
      hello.relayHostId === grant.relayHostId &&
      hello.hostPublicKeyB64 === grant.hostPublicKeyB64
    if (!isValidHello) return refuse()
    const now = Date.now() + settings.clockShiftMs
    const { message, proofB64 } = makeChallenge(grant, hello, origin, now)
    // The handler is in place before the challenge goes out. It closes over this challenge, so an
    // answer to a different one is refused.
    peer.onText = (answer) => {
      const ack = fieldsOf(answer)
      const proves = ack.type === 'host-challenge-ack' && ack.challengeId === message.challengeId
      return proves && ack.proofB64 === proofB64 ? activate() : refuse()
    }
    peer.send(message)
  }

  const activate = () => {
    // The old peer's close event arrives after the new peer is stored, so its listener finds a
    // different peer and leaves the field alone.
    host.control?.close(CLOSE.normal, 'replaced')
    host.control = peer
    // Expiry is noticed at a tick, so a link can outlive its token by up to one ping interval. The
    // timer does not keep the process running.
    const pings = setInterval(() => {
      if (relayTokens.get(token)) peer.send({ type: 'ping', t: Date.now() })
      else peer.close(CLOSE.badCredential, 'token-expired')
    }, settings.pingEveryMs).unref()
    peer.onClose(() => {
      clearInterval(pings)
      if (host.control === peer) host.control = null
    })
    peer.onText = onRequest
    peer.send({ type: 'host-hello-ack', v: 1, generation: ++host.generation, pendingConns: [] })
  }

  const onRequest = (text: string) => {
    const request = fieldsOf(text)
    const type = String(request.type)
    // The own-property check keeps a type such as "toString" from finding an inherited function.
    const answer = Object.hasOwn(REQUESTS, type) && REQUESTS[type]
    if (type === 'auth-refresh') token = String(request.relayJwt)
    else if (answer) peer.send({ ...answer(request, host, settings), reqId: request.reqId })
    else if (type !== 'pong') refuse()
  }

  peer.onText = onHello
}
