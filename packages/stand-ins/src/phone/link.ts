import { EventEmitter, on, once } from 'node:events'
import { WebSocket } from 'ws'
import { type Cipher, startHandshake } from './cipher'

/** What a phone stores about a paired PC. */
export interface PairedPhone {
  relayOrigin: string
  relayHostId: string
  hostPublicKeyB64: string
  relayDeviceId: string
  deviceToken: string
  /** The invite; after the first connection the resume token. */
  relayToken: string
}

/** Ways to break the rules during the handshake. After the handshake, use the link's `socket` and `seal`. */
export interface Mischief {
  /** Fields to add to the hello and the authentication, or to replace in them. */
  hello?: object
  auth?: object
  /** Sends nothing after the relay has accepted the phone. */
  silent?: boolean
}

type Message = Record<string, unknown>

/** The cloud, the relay or the PC refused something. `code` is from its answer, or the WebSocket close code. */
export class PhoneError extends Error {
  constructor(
    message: string,
    readonly code?: unknown,
  ) {
    super(message)
  }
}

/** One authenticated connection to a PC. It does not reconnect. */
export class PhoneLink {
  /** All received events, oldest first. `replies` has the same order. */
  readonly events: Message[] = []
  readonly replies: Message[] = []
  private readonly answers = new EventEmitter()
  private readonly parts = new Map<unknown, string[]>()
  private calls = 0

  private constructor(
    readonly socket: WebSocket,
    private readonly cipher: Cipher,
    /** Resolves to the close code. */
    readonly closed: Promise<number>,
    readonly credentialKind: unknown,
  ) {}

  static async open(pc: PairedPhone, mischief: Mischief = {}): Promise<PhoneLink> {
    const socket = new WebSocket(`${pc.relayOrigin.replace(/^http/, 'ws')}/v1/connect/${pc.relayHostId}`)
    socket.on('error', () => {}) // a close event follows
    const closed = new Promise<number>((resolve) => socket.on('close', resolve))
    const messages = on(socket, 'message', { close: ['close'] })
    const nextMessage = async () => {
      const { value, done } = await messages.next()
      if (done) throw new PhoneError('closed', await closed)
      return String(value[0])
    }

    try {
      await once(socket, 'open')
      socket.send(JSON.stringify({ type: 'relay-auth', v: 1, token: pc.relayToken }))
      const admitted = JSON.parse(await nextMessage())
      if (admitted.ok !== true) throw new PhoneError('refused by the relay', admitted.code)

      const handshake = startHandshake(pc.relayHostId, pc.hostPublicKeyB64)
      if (!mischief.silent) socket.send(JSON.stringify({ ...handshake.hello, ...mischief.hello }))
      const cipher = handshake.finish(await nextMessage())
      const { transcriptHashB64 } = cipher
      const auth = {
        type: 'e2ee_auth',
        v: 2,
        transcriptHashB64,
        deviceToken: pc.deviceToken,
        ...mischief.auth,
      }
      socket.send(cipher.seal(JSON.stringify(auth)))
      const answer = JSON.parse(cipher.open(await nextMessage()))
      if (answer.type !== 'e2ee_authenticated' || answer.transcriptHashB64 !== transcriptHashB64) {
        throw new PhoneError('refused by the PC', answer.error?.code)
      }

      const link = new PhoneLink(socket, cipher, closed, admitted.credentialKind)
      void link.readFrames(nextMessage)
      return link
    } catch (error) {
      socket.terminate()
      throw error
    }
  }

  /** Encrypts the next frame. It must be sent, or the PC will refuse all later ones. */
  seal(record: object): string {
    return this.cipher.seal(JSON.stringify(record))
  }

  async call<Result = unknown>(method: string, params: object = {}): Promise<Result> {
    const id = `p${++this.calls}`
    this.socket.send(this.seal({ id, method, params }))
    const reply = await Promise.race([
      once(this.answers, id).then(([answer]) => answer as Message),
      this.closed.then((code): Message => ({ error: 'closed', code })),
    ])
    if ('error' in reply) throw new PhoneError(String(reply.error), reply.code)
    return reply.result as Result
  }

  async close(): Promise<void> {
    this.socket.close(1000)
    await this.closed
  }

  private async readFrames(next: () => Promise<string>): Promise<void> {
    try {
      for (;;) this.handleRecord(JSON.parse(this.cipher.open(await next())))
    } catch {
      this.socket.terminate() // closed, or a frame could not be decrypted; `closed` reports it to the callers
    }
  }

  private handleRecord(record: Message): void {
    if ('parts' in record) {
      const texts = this.parts.get(record.id) ?? []
      if (record.part !== texts.length) throw new Error('parts out of order')
      texts.push(String(record.text))
      this.parts.set(record.id, texts)
      if (texts.length !== record.parts) return
      this.parts.delete(record.id)
      this.handleRecord(JSON.parse(texts.join('')))
    } else if ('event' in record) {
      this.events.push(record.event as Message)
    } else {
      this.replies.push(record)
      this.answers.emit(String(record.id), record)
    }
  }
}
