import type { WebSocket } from 'ws'
import type { CloudSettings } from '../settings'

export const CLOSE = { normal: 1000, protocol: 4401, badCredential: 4403, hostOffline: 4404 } as const

/** The kind of a socket: a host's control link, a host's data link, or a device's connection. */
export type SocketKind = 'control' | 'data' | 'connect'

/** A text message as the relay receives it ("in") or sends it ("out"). */
interface RelayMessage {
  kind: SocketKind
  way: 'in' | 'out'
  text: string
}

/**
 * Decides what happens to a message. `pass` forwards a text: at once or later, changed, several times or never. `cut`
 * drops the message's socket without a close frame.
 */
export type Interceptor = (message: RelayMessage, line: { pass(text: string): void; cut(): void }) => void

/** One socket of the relay. Its text messages are recorded, and pass through the interceptor. */
export interface Peer {
  onText: (text: string) => void
  onBinary: (bytes: Buffer) => void
  /** Sends a string unchanged, or an object as JSON. */
  send(message: string | object): void
  sendBinary(bytes: Buffer): void
  close(code: number, reason?: string): void
  onClose(listener: () => void): void
}

/** All sockets of the relay, and their recorded messages. */
export class Wire {
  readonly seen: RelayMessage[] = []
  interceptor: Interceptor | null = null
  private readonly sockets = new Map<WebSocket, SocketKind>()

  constructor(private readonly settings: CloudSettings) {}

  accept(socket: WebSocket, kind: SocketKind): Peer {
    let isCut = false
    const cut = () => {
      isCut = true
      socket.terminate()
    }
    const transmit = (way: RelayMessage['way'], text: string, pass: (text: string) => void) => {
      if (isCut) return
      const message = { kind, way, text }
      if (this.settings.record) this.seen.push(message)
      if (this.interceptor) this.interceptor(message, { pass, cut })
      else pass(text)
    }
    const peer: Peer = {
      onText: () => {},
      send: (message) =>
        transmit('out', typeof message === 'string' ? message : JSON.stringify(message), (text) =>
          socket.send(text),
        ),
      close: (code, reason) => socket.close(code, reason),
      onClose: (listener) => void socket.on('close', listener),
      onBinary: () => socket.close(CLOSE.protocol, 'protocol'),
      sendBinary: (bytes) => socket.send(bytes),
    }
    this.sockets.set(socket, kind)
    socket.on('close', () => this.sockets.delete(socket))
    socket.on('error', () => {}) // a close event follows
    socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) peer.onBinary(data)
      else transmit('in', data.toString(), (text) => peer.onText(text))
    })
    return peer
  }

  count(kind: SocketKind): number {
    return [...this.sockets.values()].filter((openKind) => openKind === kind).length
  }

  drop(kind?: SocketKind): void {
    for (const [socket, openKind] of this.sockets) if (!kind || openKind === kind) socket.terminate()
  }
}
