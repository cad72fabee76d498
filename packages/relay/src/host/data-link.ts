import { parseJson } from '@pelmoria/contract'
import type { WebSocket } from 'ws'
import { HostE2EESession, parseE2EEAuth } from '../e2ee'
import { socketUrl } from '../origin'
import { closeSocket, openSocket } from '../socket'
import { type ConnOpenMessage, HOST_CLOSE_REASON, RELAY_LIMITS } from '../wire'
import type { HostKeys } from './host-keys'

const HANDSHAKE_DEADLINE_MS = 20_000
/** Hello and authentication are far shorter. Unknown devices must not make this PC parse or decrypt megabytes. */
const HANDSHAKE_FRAME_MAX = 16_384

/** Proxies close a connection that is idle for a minute. */
const PING_MS = 30_000
/**
 * After this time without any message or pong, the connection counts as broken, since one that broke during sleep
 * reports no close. The time is long, because the end of a long reply can delay pongs for minutes.
 */
const SILENCE_MS = 5 * 60_000

export interface LinkDevice {
  id: string
  label: string
}

/** Receives the decrypted messages of an authenticated device. */
export interface LinkReceiver {
  receive(text: string): void | Promise<void>
  close(): void
}

interface DataLinkDeps {
  cellOrigin: string
  generation: number
  /** Sent to the device. While this id stays the same, a repeated request is answered but not carried out again. */
  run: string
  keys: HostKeys
  authenticate(token: string, relayDeviceId: string): LinkDevice | undefined
  onReady(link: DataLink, device: LinkDevice): LinkReceiver
  onClosed(link: DataLink): void
}

/** The host's end of a device's connection: handshake, authentication, then encrypted messages in both directions. */
export class DataLink {
  readonly connId: string
  readonly relayDeviceId: string
  readonly #deps: DataLinkDeps
  readonly #socket: WebSocket
  readonly #attachTimer: NodeJS.Timeout
  readonly #handshakeTimer: NodeJS.Timeout
  readonly #pings: NodeJS.Timeout
  /** Time of the last message or pong; `Infinity` until the first pong, since some relays answer no pings. */
  #activeAt = Infinity
  /** The number of unsent bytes at the last ping. */
  #unsentBytes = 0
  #closed = false
  #frameQueue = Promise.resolve()
  #e2ee: HostE2EESession | undefined
  #device: LinkDevice | undefined
  #session: LinkReceiver | undefined

  constructor({ connId, connTicket, relayDeviceId, attachDeadlineMs }: ConnOpenMessage, deps: DataLinkDeps) {
    this.connId = connId
    this.relayDeviceId = relayDeviceId
    this.#deps = deps
    const url = socketUrl(deps.cellOrigin, `/v1/host/data/${encodeURIComponent(connId)}`)
    this.#socket = openSocket(url, { maxPayload: RELAY_LIMITS.dataMessageBytes })
    this.#attachTimer = setTimeout(this.#fail, Math.min(attachDeadlineMs, HANDSHAKE_DEADLINE_MS))
    this.#handshakeTimer = setTimeout(this.#fail, HANDSHAKE_DEADLINE_MS)
    this.#pings = setInterval(() => this.#ping(), PING_MS)

    this.#socket.on('pong', () => {
      this.#activeAt = Date.now()
    })
    this.#socket.on('open', () => {
      clearTimeout(this.#attachTimer)
      this.#socket.send(
        JSON.stringify({ type: 'host-data-auth', v: 1, connTicket, generation: deps.generation }),
      )
    })
    this.#socket.on('message', (data, isBinary) => {
      if (this.#activeAt < Infinity) this.#activeAt = Date.now() // stays Infinity until the first pong
      this.#frameQueue = this.#frameQueue
        .then(() => (isBinary ? this.#fail() : this.#handleFrame(String(data))))
        .catch(this.#fail)
    })
    this.#socket.on('close', () => this.#end())
  }

  get device(): LinkDevice | undefined {
    return this.#device
  }

  /** Does nothing unless the device is authenticated. */
  send(text: string): void {
    if (this.#session) this.#sendSealed(text)
  }

  /** Closes at once, without waiting for the relay's confirmation. */
  close(reason: string): void {
    if (this.#closed) return
    closeSocket(this.#socket, reason)
    this.#end()
  }

  readonly #fail = (): void => this.close(HOST_CLOSE_REASON.protocol)

  #ping(): void {
    const { bufferedAmount } = this.#socket
    // Bytes were sent since the last ping: a long reply is on its way and delays the pings.
    if (bufferedAmount < this.#unsentBytes && this.#activeAt < Infinity) this.#activeAt = Date.now()
    this.#unsentBytes = bufferedAmount
    if (Date.now() - this.#activeAt >= SILENCE_MS) this.close(HOST_CLOSE_REASON.silent)
    else if (this.#socket.readyState === this.#socket.OPEN) this.#socket.ping()
  }

  async #handleFrame(frame: string): Promise<void> {
    if (this.#closed) return
    if (!this.#session && frame.length > HANDSHAKE_FRAME_MAX) return this.#fail()
    if (!this.#e2ee) return this.#answerHello(frame)
    const text = await this.#e2ee.openTextInSteps(frame)
    if (this.#closed) return
    if (text === undefined) this.#fail()
    else if (!this.#session) this.#authenticate(text, this.#e2ee.transcriptHashB64)
    // Not awaited, so that a long call does not delay the next one.
    else this.#session.receive(text)?.catch(this.#fail)
  }

  async #answerHello(text: string): Promise<void> {
    const { secretKey, relayHostId } = this.#deps.keys
    this.#e2ee = await HostE2EESession.create({
      hello: parseJson(text),
      hostSecretKey: secretKey,
      relayHostId,
    })
    if (this.#e2ee) this.#socket.send(JSON.stringify(this.#e2ee.ready))
    else this.#fail()
  }

  #authenticate(text: string, transcriptHashB64: string): void {
    const token = parseE2EEAuth(text, transcriptHashB64)
    this.#device = token ? this.#deps.authenticate(token, this.relayDeviceId) : undefined
    if (!this.#device) {
      this.#sendSealed(
        JSON.stringify({ type: 'e2ee_error', error: { code: token ? 'unauthorized' : 'bad_auth' } }),
      )
      this.close(HOST_CLOSE_REASON.unauthorized)
      return
    }
    clearTimeout(this.#handshakeTimer)
    this.#session = this.#deps.onReady(this, this.#device)
    if (this.#closed) this.#session.close()
    else {
      const { run } = this.#deps
      this.#sendSealed(JSON.stringify({ type: 'e2ee_authenticated', v: 2, transcriptHashB64, run }))
    }
  }

  #sendSealed(text: string): void {
    if (this.#e2ee && this.#socket.readyState === this.#socket.OPEN)
      this.#socket.send(this.#e2ee.sealText(text))
  }

  #end(): void {
    if (this.#closed) return
    this.#closed = true
    clearTimeout(this.#attachTimer)
    clearTimeout(this.#handshakeTimer)
    clearInterval(this.#pings)
    this.#session?.close()
    this.#deps.onClosed(this)
  }
}
