import type { Socket } from 'node:net'
import { networkInterfaces } from 'node:os'
import { type Fields, fields, isRecord, PartCollector, parseJson } from '@pelmoria/contract'
import { WebSocket } from 'ws'
import { ClientE2EESession, encodeE2EEAuth } from '../e2ee'
import { socketUrl } from '../origin'
import { closeSocket, openSocket } from '../socket'
import { encodeRelayAuth, RELAY_LIMITS, RelayMoved, RelayPhoneHello, WEB_CLOSE_REASON } from '../wire'

/** The WebSocket close code for failures on this side. The connection is retried. */
export const ABNORMAL = 1006
const HANDSHAKE_TIMEOUT_MS = 15_000
const PING_MS = 30_000
/**
 * After this time without any data, the connection counts as broken. It may break without a close event, for example
 * during sleep or a network change.
 */
const SILENCE_MS = 3 * PING_MS
/** Over a working connection, the pong of a ping arrives within this time. */
const PONG_MS = 8000
/** If more bytes than this arrived since the last message, they are not only pongs but a part of the next message. */
const PONGS_MAX_BYTES = 16_384
/** Assumed speed of a slow connection, in characters per millisecond. */
const SLOW_CHARS_PER_MS = 30
/** Windows counts a long message as unsent until all of it has left. */
const SEES_BYTES_LEAVE = process.platform !== 'win32'

/** `writeQueueSize` is how many bytes have not left yet. The handle of an encrypted socket has the TCP one as `_parent`. */
interface Handle {
  writeQueueSize?: number
  _parent?: Handle
}

export type CredentialKind = 'invite' | 'resume'

/**
 * Why a connection ended: a WebSocket close code, "moved" if the relay asks for a reconnect to the same origin, or a
 * refusal that a retry would not change.
 */
export type DialEnd = number | 'moved' | 'needs-approval' | 'host-key-mismatch'

export interface DialOptions {
  origin: string
  pc: { relayHostId: string; hostPublicKeyB64: string }
  deviceToken: string
  handshakeTimeoutMs?: number
  WebSocketImpl?: typeof WebSocket
}

interface DialListener {
  onOpen(): void
  /** `run` identifies one start of the PC's application. Older versions send none. */
  onConnected(accepted: CredentialKind, run: string | undefined): void
  /** A complete reply or event. */
  onRecord(record: Fields): void
  /** One part of a long record; more parts follow. */
  onPart(): void
  /** True when nothing arrives for a while, as on a train in a tunnel; false when data arrives again. */
  onQuiet(quiet: boolean): void
  /** Called when the connection ends by itself, but not after `close`. No other call follows. */
  onEnd(end: DialEnd): void
}

/** One WebSocket to another PC: first the relay's hello, then the end-to-end handshake, then encrypted records. */
export class Dial {
  readonly #socket: WebSocket
  readonly #session: ClientE2EESession
  readonly #parts = new PartCollector()
  readonly #deadline: NodeJS.Timeout
  #pings: NodeJS.Timeout | undefined
  /** Runs while a ping waits for its pong or any other message. */
  #pongTimer: NodeJS.Timeout | undefined
  /**
   * Time of the last message or pong. Stays 0 while the relay answers no pings; then silence does not end the
   * connection.
   */
  #activeAt = 0
  #quiet = false
  /** When everything sent so far should have left this PC, even over a slow connection. */
  #expectedSentAt = 0
  #tcpSocket: (Socket & { _handle?: Handle | null }) | undefined
  /** `bytesRead` of the TCP socket when the last message was complete. */
  #bytesAtLastMessage = 0
  /** Sent messages whose ping is unanswered, so that they may not have reached the relay yet. */
  readonly #unconfirmed: { ping: number; onArrived: () => void }[] = []
  #pingsSent = 0
  #phase: 'relay-hello' | 'ready' | 'authenticated' | 'connected' | 'closed' = 'relay-hello'
  #credentialKind: CredentialKind = 'invite'
  #inbound = Promise.resolve()
  #outbound = Promise.resolve()

  constructor(
    private readonly options: DialOptions,
    token: string,
    private readonly listener: DialListener,
  ) {
    const { origin, pc, handshakeTimeoutMs = HANDSHAKE_TIMEOUT_MS, WebSocketImpl } = options
    const address = socketUrl(origin, `/v1/connect/${encodeURIComponent(pc.relayHostId)}`)
    this.#session = new ClientE2EESession(pc.relayHostId)
    this.#socket = openSocket(address, { maxPayload: RELAY_LIMITS.dataMessageBytes }, WebSocketImpl)
    this.#deadline = setTimeout(() => this.#end(WEB_CLOSE_REASON.handshakeTimeout), handshakeTimeoutMs)

    this.#socket.on('open', () =>
      this.#inOrder(() => {
        this.#socket.send(encodeRelayAuth(token))
        listener.onOpen()
      }),
    )
    this.#socket.on('message', (data, isBinary) => {
      this.#bytesAtLastMessage = this.#tcpSocket?.bytesRead ?? 0
      if (!isBinary) this.#inOrder(() => this.#receive(String(data)))
    })
    this.#socket.on('upgrade', ({ socket }) => {
      this.#tcpSocket = socket
    })
    this.#socket.on('pong', (data) => {
      if (this.#phase === 'closed') return // a closing socket still delivers delayed pongs
      this.#activeAt ||= Date.now()
      this.#onActivity()
      while (this.#unconfirmed[0] && this.#unconfirmed[0].ping <= Number(data))
        this.#unconfirmed.shift()?.onArrived()
      if (this.#unconfirmed.length === 0) this.#expectedSentAt = 0
    })
    // Handle the close only after all received messages, so that a last reply or refusal is not lost.
    this.#socket.on('close', (code) => this.#inOrder(() => this.#end('', code)))
  }

  get isLive(): boolean {
    return this.#phase === 'connected' && this.#socket.readyState === WebSocket.OPEN
  }

  /**
   * Whether a long message is arriving. Until it is complete it causes no event, and it delays the messages behind it.
   */
  get isReceiving(): boolean {
    return (this.#tcpSocket?.bytesRead ?? 0) - this.#bytesAtLastMessage > PONGS_MAX_BYTES
  }

  /** Whether data is still being sent. A probe of the PC would have to wait for it. */
  get isSending(): boolean {
    return this.#unsentBytes > 0
  }

  /** `bufferedAmount` counts a long message as a whole until its end. Only the TCP handle knows what has left of it. */
  get #unsentBytes(): number {
    const handle = this.#tcpSocket?._handle
    return (handle?._parent ?? handle)?.writeQueueSize ?? this.#socket.bufferedAmount
  }

  /** Sends messages in the order given. `onArrived` is called once this one has reached the relay. */
  send(text: string, onArrived = () => {}): void {
    this.#outbound = this.#outbound
      .then(async () => {
        const frame = await this.#session.sealTextInSteps(text)
        if (this.#phase === 'closed') return
        // Some relays answer no pings. Then `onArrived` only reports that the message has left this PC.
        this.#socket.send(frame, this.#activeAt ? undefined : onArrived)
        this.#expectedSentAt = Math.max(this.#expectedSentAt, Date.now()) + frame.length / SLOW_CHARS_PER_MS
        if (this.#phase !== 'connected') return
        if (this.#activeAt) this.#unconfirmed.push({ ping: this.#pingsSent + 1, onArrived })
        this.#ping()
      })
      .catch(() => this.#end(WEB_CLOSE_REASON.handshakeFailed))
  }

  close(reason: string): void {
    this.#phase = 'closed'
    clearTimeout(this.#deadline)
    clearInterval(this.#pings)
    clearTimeout(this.#pongTimer)
    closeSocket(this.#socket, reason)
  }

  /** Expects a pong only if the relay has answered a ping before, since some relays never do. */
  #ping(): void {
    if (this.#activeAt) this.#pongTimer ??= this.#startPongTimer()
    this.#socket.ping(String(++this.#pingsSent))
  }

  #startPongTimer(): NodeJS.Timeout {
    const bytesBefore = this.#tcpSocket?.bytesRead
    const unsentBefore = this.#unsentBytes
    return setTimeout(() => {
      this.#pongTimer = this.#startPongTimer()
      const unsent = this.#unsentBytes
      const now = Date.now()
      // If bytes arrive or leave, the connection works and a long message delays the pong. A pong counts as missing only
      // once everything that we sent should have left this PC, or if nothing more of it leaves.
      if (this.#tcpSocket?.bytesRead !== bytesBefore || unsent < unsentBefore) this.#activeAt = now
      else if (
        unsent > 0 && SEES_BYTES_LEAVE ? now - this.#activeAt >= SILENCE_MS : now > this.#expectedSentAt
      )
        this.#onMissingPong()
    }, PONG_MS)
  }

  #onMissingPong(): void {
    if (Date.now() - this.#activeAt >= SILENCE_MS || this.#hasLeftNetwork()) {
      this.#end(WEB_CLOSE_REASON.silent)
    } else if (!this.#quiet) {
      this.#quiet = true
      this.listener.onQuiet(true)
    }
  }

  /** Whether this PC has left the network of this connection. Then nothing can reach its old address. */
  #hasLeftNetwork(): boolean {
    const address = this.#tcpSocket?.localAddress
    const own = Object.values(networkInterfaces()).flatMap((all) => all ?? [])
    return address !== undefined && !own.some((one) => one.address === address)
  }

  #onActivity(): void {
    if (this.#activeAt) this.#activeAt = Date.now() // stays 0 until the relay has answered a ping
    clearTimeout(this.#pongTimer)
    this.#pongTimer = undefined
    if (!this.#quiet) return
    this.#quiet = false
    this.listener.onQuiet(false)
  }

  #end(reason: string, end: DialEnd = ABNORMAL): void {
    if (this.#phase === 'closed') return
    this.close(reason)
    this.listener.onEnd(end)
  }

  #inOrder(step: () => void | Promise<void>): void {
    this.#inbound = this.#inbound
      .then(() => (this.#phase === 'closed' ? undefined : step()))
      .catch(() => this.#end(WEB_CLOSE_REASON.handshakeFailed))
  }

  #receive(text: string): void | Promise<void> {
    this.#onActivity()
    if (this.#phase === 'relay-hello') return this.#onRelayHello(fields(parseJson(text)))
    if (this.#phase === 'ready') return this.#onReady(fields(parseJson(text)))

    const plain = this.#session.openText(text)
    if (typeof plain !== 'string') return this.#end(WEB_CLOSE_REASON.handshakeFailed)
    const record = parseJson(plain)
    if (this.#phase === 'authenticated') return this.#onAuthenticated(fields(record))
    if (!isRecord(record)) return
    const whole = this.#parts.add(record)
    if (whole) this.listener.onRecord(whole)
    else this.listener.onPart()
  }

  #onRelayHello(record: Fields): void {
    const hello = RelayPhoneHello.safeParse(record).data
    if (record.type === 'relay-moved') {
      // Never connect to another origin because the relay says so. If it names our own, reconnect at once, since that
      // address may now lead to another server.
      const isSameRelay = RelayMoved.safeParse(record).data?.cellUrl === this.options.origin
      this.#end(WEB_CLOSE_REASON.relayMoved, isSameRelay ? 'moved' : ABNORMAL)
    } else if (hello?.ok) {
      this.#credentialKind = hello.credentialKind
      this.#phase = 'ready'
      this.#socket.send(JSON.stringify(this.#session.hello))
    } else {
      this.#end(WEB_CLOSE_REASON.handshakeFailed, hello?.code)
    }
  }

  async #onReady(ready: Fields): Promise<void> {
    const { pc, deviceToken } = this.options
    const accepted = await this.#session.acceptReady(ready, pc.hostPublicKeyB64)
    if (this.#phase === 'closed') return
    if (accepted) {
      this.#phase = 'authenticated'
      this.send(encodeE2EEAuth(this.#session.transcriptHashB64, deviceToken))
    } else if (ready.type === 'e2ee_ready' && ready.desktopPublicKeyB64 !== pc.hostPublicKeyB64) {
      this.#end(WEB_CLOSE_REASON.hostKeyMismatch, 'host-key-mismatch')
    } else {
      this.#end(WEB_CLOSE_REASON.handshakeFailed)
    }
  }

  #onAuthenticated({ type, v, transcriptHashB64, run }: Fields): void {
    if (type === 'e2ee_authenticated' && v === 2 && transcriptHashB64 === this.#session.transcriptHashB64) {
      clearTimeout(this.#deadline)
      this.#phase = 'connected'
      this.#pings = setInterval(() => this.#ping(), PING_MS)
      this.listener.onConnected(this.#credentialKind, typeof run === 'string' ? run : undefined)
    } else {
      this.#end(WEB_CLOSE_REASON.unauthorized, 'needs-approval')
    }
  }
}
