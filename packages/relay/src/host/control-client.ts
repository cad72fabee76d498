/*
 * Holds one WebSocket to the relay and decides by the connection's state what each incoming frame
 * may do. After the hello, frames count as part of the proof: a challenge is answered with the
 * host's keys, and an acknowledgement makes the connection active and resolves `connect`. From
 * then on frames are pings, device announcements, a drain, or answers that go to the waiting
 * requests. Requests need an active state and an open socket, so `connect` has to succeed first.
 * The socket's close event is the one place that fails whatever still waits and reports the end to
 * the owner.
 */
import { randomUUID } from 'node:crypto'
import { type Fields, fields, parseJson } from '@pelmoria/contract'
import type { WebSocket } from 'ws'
import type { ZodType } from 'zod'
import { answerHostChallenge } from '../crypto'
import { socketUrl } from '../origin'
import { closeSocket, NORMAL_CLOSE, openSocket } from '../socket'
import {
  ConnOpenMessage,
  DeviceCredentialInstalledMessage,
  DeviceRevokedMessage,
  DrainMessage,
  encodeHostHello,
  HostChallengeMessage,
  HostHelloAckMessage,
  InstallStatusResultMessage,
  InviteCreatedMessage,
  PingMessage,
  RELAY_CLOSE_CODE,
  RELAY_HOST_CAPABILITY_HEADERS,
  RELAY_LIMITS,
  ResumeConfirmedMessage,
} from '../wire'
import { ControlRequests } from './control-requests'
import type { HostKeys } from './host-keys'

/**
 * Covers the whole way from dialling to the accepted proof, not just the opening of the socket.
 */
const CONNECT_DEADLINE_MS = 15_000

export interface RelayIdentity {
  userId: string
  profileId: string
  organizationId: string
}

interface ControlClientOptions {
  cellUrl: string
  relayJwt: string
  keys: HostKeys
  identity: RelayIdentity
  assignmentEpoch: number
  appVersion: string
  onConnOpen(connection: ConnOpenMessage): void
  onClose(code: number): void
  now?: (() => number) | undefined
}

/** Shortens the reason to one line of ASCII, since it goes into errors and the log. */
const closeReason = (reason: Buffer): string =>
  reason
    .toString()
    .replace(/[^ -~]+/g, ' ')
    .trim()
    .slice(0, 80)

/** One control connection to the relay, from the host's hello to the close. */
export class ControlClient {
  readonly #options: ControlClientOptions
  readonly #origin: string
  readonly #requests = new ControlRequests()
  #state: 'idle' | 'proving' | 'active' | 'closed' = 'idle'
  #socket: WebSocket | undefined
  #connecting: { resolve(ack: HostHelloAckMessage): void; reject(error: Error): void } | undefined
  #silenceTimer: NodeJS.Timeout | undefined

  constructor(options: ControlClientOptions) {
    this.#options = options
    // Only the origin is kept, so a path in `cellUrl` has no effect. The challenge is answered for
    // this same origin.
    this.#origin = new URL(options.cellUrl).origin
  }

  /**
   * Without a socket both sides of the comparison are `undefined` and equal, so it is the state
   * check that makes this false before `connect`.
   */
  get isLive(): boolean {
    return this.#state === 'active' && this.#socket?.readyState === this.#socket?.OPEN
  }

  async connect(): Promise<HostHelloAckMessage> {
    const socket = openSocket(socketUrl(this.#origin, '/v1/host/control'), {
      headers: { authorization: `Bearer ${this.#options.relayJwt}`, ...RELAY_HOST_CAPABILITY_HEADERS },
      maxPayload: RELAY_LIMITS.controlMessageBytes,
    })
    this.#socket = socket
    this.#state = 'proving'
    socket.on('open', () => socket.send(this.#hello()))
    socket.on('message', (data, isBinary) => this.#receive(String(data), isBinary))
    // An `error` event without a listener would be thrown. After `connect` has settled, the
    // rejection has no effect and the close event does the rest.
    socket.on('error', (error) => this.#connecting?.reject(error))
    socket.on('close', (code, reason) => this.#closed(code, closeReason(reason)))

    // Rejects before terminating, so that the caller sees the timeout and not the close that
    // follows from it.
    const deadline = setTimeout(() => {
      this.#connecting?.reject(new Error('relay_control_connect_timeout'))
      socket.terminate()
    }, CONNECT_DEADLINE_MS)
    return new Promise<HostHelloAckMessage>((resolve, reject) => {
      this.#connecting = { resolve, reject }
    }).finally(() => clearTimeout(deadline))
  }

  async request<T>(payload: Fields, schema: ZodType<T>): Promise<T> {
    if (!this.isLive) throw new Error('relay_control_not_active')
    // A caller's own id is kept, which lets `installStatus` ask later about an install by the id
    // it was sent with.
    const reqId = typeof payload.reqId === 'string' ? payload.reqId : randomUUID()
    // Registered before sending: an id already in use throws here, and nothing goes out.
    const answer = this.#requests.expect(reqId, schema)
    this.#send({ ...payload, reqId })
    return answer
  }

  createInvite(relayDeviceId: string) {
    return this.request({ type: 'invite-create', relayDeviceId }, InviteCreatedMessage)
  }

  revokeDevice(relayDeviceId: string) {
    return this.request({ type: 'device-revoke', relayDeviceId }, DeviceRevokedMessage)
  }

  installCredential({
    basisConnId,
    ...credential
  }: Record<'reqId' | 'relayDeviceId' | 'newResumeTokenHash' | 'basisConnId', string>) {
    // `basisConnId` travels inside `authorization`, so it is taken out of the fields that are
    // spread into the message.
    const authorization = { mode: 'relay-basis', basisConnId }
    return this.request(
      { type: 'device-credential-install', v: 1, ...credential, authorization },
      DeviceCredentialInstalledMessage,
    )
  }

  /** Asks the relay whether it has stored the device's credential. */
  installStatus(reqId: string, relayDeviceId: string) {
    return this.request(
      { type: 'device-credential-install-status', v: 1, reqId, relayDeviceId },
      InstallStatusResultMessage,
    )
  }

  /**
   * Tells the relay that the device of the connection `basisConnId` uses its newest credential. The previous one then
   * becomes invalid.
   */
  confirmResume(reqId: string, basisConnId: string) {
    return this.request({ type: 'device-resume-confirm', v: 1, reqId, basisConnId }, ResumeConfirmedMessage)
  }

  /**
   * Dropped without an error when the connection is not live. The options keep their old token.
   */
  refreshAuthorization(relayJwt: string): void {
    if (this.isLive) this.#send({ type: 'auth-refresh', relayJwt })
  }

  /**
   * The state changes first, so `isLive` is false at once and frames that still arrive are
   * ignored. Pending requests and `onClose` wait for the socket's close event.
   */
  close(reason = '', code = NORMAL_CLOSE): void {
    this.#state = 'closed'
    if (this.#socket) closeSocket(this.#socket, reason, code)
  }

  #hello(): string {
    const { keys, assignmentEpoch, appVersion } = this.#options
    const { relayHostId, publicKeyB64: hostPublicKeyB64 } = keys
    return encodeHostHello({ relayHostId, assignmentEpoch, hostPublicKeyB64, appVersion })
  }

  #receive(text: string, isBinary: boolean): void {
    if (this.#state === 'closed') return
    this.#onActivity()
    const message = parseJson(text)
    if (isBinary) this.#protocolFailure('binary control message')
    else if (message === undefined) this.#protocolFailure('invalid control JSON')
    else if (this.#state === 'proving') this.#prove(message)
    else this.#handle(message)
  }

  /**
   * Starts with the first frame and restarts with each later one. `close` leaves it running, so it
   * also terminates a socket whose closing never completes. `unref` keeps the timer from holding
   * the process open.
   */
  #onActivity(): void {
    clearTimeout(this.#silenceTimer)
    this.#silenceTimer = setTimeout(
      () => this.#socket?.terminate(),
      RELAY_LIMITS.controlSilenceTimeoutMs,
    ).unref()
  }

  /** Answers the relay's challenge. Once the relay has accepted the answer, activates the connection. */
  #prove(message: unknown): void {
    const challenge = HostChallengeMessage.safeParse(message).data
    const ack = HostHelloAckMessage.safeParse(message).data
    if (challenge) void this.#answer(challenge)
    else if (ack) this.#activate(ack)
    else this.#protocolFailure('invalid host proof message', 'relay_host_proof_protocol')
  }

  /**
   * The state stays `proving` meanwhile, so the relay's acknowledgement comes back through
   * `#prove`.
   */
  async #answer(challenge: HostChallengeMessage): Promise<void> {
    const { identity, keys, assignmentEpoch, now } = this.#options
    const answer = await answerHostChallenge(challenge, {
      ...identity,
      relayOrigin: this.#origin,
      relayHostId: keys.relayHostId,
      hostPublicKey: keys.publicKey,
      hostSecretKey: keys.secretKey,
      assignmentEpoch,
      now,
    })
    if ('invalid' in answer)
      this.#protocolFailure(`host challenge ${answer.invalid}`, `relay_host_challenge_${answer.invalid}`)
    else this.#send({ type: 'host-challenge-ack', challengeId: challenge.challengeId, ...answer })
  }

  #activate(ack: HostHelloAckMessage): void {
    // Set before the callbacks run, so they already find a live client. Devices that were waiting
    // are announced before `connect` resolves.
    this.#state = 'active'
    const attachDeadlineMs = RELAY_LIMITS.hostAttachDeadlineMs
    for (const pending of ack.pendingConns) {
      // The fixed type and deadline come after the spread and win over the entry's own. An entry
      // that does not fit is skipped and does not end the connection.
      const connection = ConnOpenMessage.safeParse({ ...pending, type: 'conn-open', attachDeadlineMs }).data
      if (connection) this.#options.onConnOpen(connection)
    }
    this.#connecting?.resolve(ack)
  }

  /**
   * Unlike during the proof, an unknown message is harmless here: it falls through to the
   * requests, where an id that nobody waits for is ignored.
   */
  #handle(message: unknown): void {
    const ping = PingMessage.safeParse(message).data
    const connection = ConnOpenMessage.safeParse(message).data
    if (ping) this.#send({ type: 'pong', t: ping.t })
    else if (connection) this.#options.onConnOpen(connection)
    else if (DrainMessage.safeParse(message).success) this.close('drain')
    else this.#requests.handle(fields(message))
  }

  #protocolFailure(reason: string, connectError?: string): void {
    console.warn(`[relay] control: ${reason}`)
    // Comes before the close, whose more general error would otherwise be the one that `connect`
    // reports.
    if (connectError) this.#connecting?.reject(new Error(connectError))
    this.close('protocol', RELAY_CLOSE_CODE.PROTOCOL)
  }

  #send(message: Fields): void {
    this.#socket?.send(JSON.stringify(message))
  }

  /** Handles the end of the connection. */
  #closed(code: number, reason: string): void {
    this.#state = 'closed'
    clearTimeout(this.#silenceTimer)
    // Code 1000 with the reason "drain" gives `relay_control_closed_1000 (drain)`; an empty reason
    // adds nothing after the code.
    const error = new Error(`relay_control_closed_${code}${reason && ` (${reason})`}`)
    this.#requests.failAll(error)
    this.#connecting?.reject(error)
    this.#options.onClose(code)
  }
}
