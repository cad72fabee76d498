/*
 * Keeps presence entries in memory and speaks enough of the realtime database's WebSocket protocol
 * to share them. Frames are joined into messages, and each data message is an action that
 * subscribes, writes, or prepares a write for the moment the socket closes. A write changes the
 * entries and then sends the new value to sockets subscribed to a path above it. A lost connection
 * is thus what takes a client offline for the others.
 */
import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import { type WebSocket, WebSocketServer } from 'ws'
import { listen } from '../../listen'
import { type Fields, fieldsOf } from '../http'

interface Client {
  listensTo: Set<string>
  /** The values to write when the connection is lost, by path. */
  onDrop: Map<string, Fields | null>
}

/** The part of the realtime database that presence needs: entries at "/presence/{user}/{client}". */
export const startPresence = async (now: () => number) => {
  const entries = new Map<string, Fields>()
  const clients = new Map<WebSocket, Client>()
  const server = createServer()
  const { host } = new URL(await listen(server))

  // Collects the entries below a path, keyed by the rest of their path. With "/presence/u1/c1"
  // stored, "/presence/u1" gives an object with the key "c1". The added slash keeps "/presence/u1"
  // from matching "/presence/u10/c1". Null means that nothing is below.
  const valueAt = (path: string) => {
    const below = [...entries].filter(([key]) => key.startsWith(`${path}/`))
    return below.length > 0
      ? Object.fromEntries(below.map(([key, value]) => [key.slice(path.length + 1), value]))
      : null
  }
  const sendValue = (socket: WebSocket, p: string) =>
    socket.send(JSON.stringify({ t: 'd', d: { a: 'd', b: { p, d: valueAt(p) } } }))
  // Null removes the entry; other values get the server's time. Subscribers receive the full value
  // of their path, not just the change, and the writer gets it too if subscribed.
  const write = (path: string, value: Fields | null) => {
    if (value) entries.set(path, { ...value, at: now() })
    else entries.delete(path)
    for (const [socket, { listensTo }] of clients) {
      for (const parent of listensTo) if (path.startsWith(`${parent}/`)) sendValue(socket, parent)
    }
  }

  new WebSocketServer({ server }).on('connection', (socket) => {
    const client: Client = { listensTo: new Set(), onDrop: new Map() }
    clients.set(socket, client)
    socket.send(JSON.stringify({ t: 'c', d: { t: 'h', d: { ts: now(), v: '5', h: host, s: randomUUID() } } }))

    // After a frame "2", the next two frames are joined and parsed as one message. Until they are
    // complete, a frame of digits counts as a part, not as a new announcement.
    let parts: string[] = []
    let expected = 1
    socket.on('message', (frame) => {
      const text = String(frame)
      // A number announces a message in that many parts; "0" is a keepalive.
      if (expected === 1 && /^\d+$/.test(text)) expected = Number(text) || 1
      else if (parts.push(text) === expected) {
        const { t, d } = fieldsOf(parts.join(''))
        parts = []
        expected = 1
        if (t === 'd') answer(d as Parameters<typeof answer>[0])
      }
    })
    /**
     * The actions: "q" subscribes, "n" unsubscribes, "p" writes, "o" registers a write for when the connection drops,
     * "oc" cancels that.
     */
    const answer = ({ r, a, b }: { r: number; a: string; b: { p: string; d: Fields | null } }) => {
      if (a === 'q') {
        client.listensTo.add(b.p)
        sendValue(socket, b.p)
      } else if (a === 'n') client.listensTo.delete(b.p)
      else if (a === 'p') write(b.p, b.d)
      else if (a === 'o') client.onDrop.set(b.p, b.d)
      else if (a === 'oc') client.onDrop.delete(b.p)
      // For a subscription the current value has already been sent at this point, so the client
      // receives the data before the confirmation.
      socket.send(JSON.stringify({ t: 'd', d: { r, b: { s: 'ok', d: {} } } }))
    }
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      // The client is removed first, so the writes below are not sent to its closed socket. They
      // run after any close, including an orderly one.
      clients.delete(socket)
      for (const [path, value] of client.onDrop) write(path, value)
    })
  })

  return {
    server,
    host,
    // A user with several clients stays online until the last entry is gone.
    online: (userId: string): boolean => valueAt(`/presence/${userId}`) !== null,
    async drop(): Promise<void> {
      const sockets = [...clients.keys()]
      for (const socket of sockets) socket.terminate()
      // The connection's own close listener was registered earlier and runs first, so the prepared
      // writes are done when this resolves.
      await Promise.all(sockets.map((socket) => new Promise((closed) => socket.once('close', closed))))
    },
  }
}
