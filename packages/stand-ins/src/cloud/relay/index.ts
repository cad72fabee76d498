import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import { listen } from '../../listen'
import { bearerOf, Refusal } from '../http'
import type { CloudState } from '../state'
import { serveDataLink, serveDevice } from './connections'
import { ASSIGNMENT_EPOCH, serveControlLink } from './control-link'
import { type Host, newHost } from './host'
import { type Interceptor, type Peer, type SocketKind, Wire } from './wire'

const MAX_BYTES: Record<SocketKind, number> = {
  control: 64 * 1024,
  data: 8 * 1024 ** 2,
  connect: 8 * 1024 ** 2,
}

/** Connects devices to hosts and forwards their encrypted messages. */
export const startRelay = async (state: CloudState) => {
  const { settings, traffic, relayTokens } = state
  const wire = new Wire(settings)
  const hosts = new Map<string, Host>()
  const hostOf = (relayHostId: string) => {
    const host = hosts.get(relayHostId) ?? newHost()
    hosts.set(relayHostId, host)
    return host
  }
  let isDown = false

  const server = traffic.serve({
    'POST /v1/assign': (request) => {
      if (isDown) throw new Refusal(503)
      if (!relayTokens.get(bearerOf(request))) throw new Refusal(401)
      return { cellUrl: settings.cellUrl ?? origin, assignmentEpoch: ASSIGNMENT_EPOCH }
    },
  })
  const origin: string = await listen(server)

  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    const refuse = (status: string) => void socket.on('error', () => {}).end(`HTTP/1.1 ${status}\r\n\r\n`)
    const accept = (kind: SocketKind, serve: (peer: Peer) => void) =>
      new WebSocketServer({ noServer: true, maxPayload: MAX_BYTES[kind] }).handleUpgrade(
        request,
        socket,
        head,
        (ws) => serve(wire.accept(ws, kind)),
      )
    const [, route, id = ''] =
      /^\/v1\/(host\/control|host\/data|connect)(?:\/(.+))?$/.exec(request.url ?? '') ?? []

    if (isDown || traffic.offline) return refuse('503 Service Unavailable')
    if (route === 'connect') return accept('connect', (peer) => serveDevice(peer, hostOf(id)))
    if (route === 'host/data') return accept('data', (peer) => serveDataLink(peer, hosts, id))
    if (!route) return refuse('404 Not Found')
    const token = bearerOf(request)
    const grant = relayTokens.get(token)
    if (!grant) return refuse('401 Unauthorized')
    accept('control', (peer) =>
      serveControlLink(state, { peer, host: hostOf(grant.relayHostId), origin, grant, token }),
    )
  })

  return {
    server,
    origin,
    /** All text messages, received and sent. */
    seen: wire.seen,
    /** Sets a function that can change, delay or drop every text message; null removes it. */
    intercept(interceptor: Interceptor | null): void {
      wire.interceptor = interceptor
    },
    /** The number of open sockets of this kind. */
    count: (kind: SocketKind) => wire.count(kind),
    isOnline: (relayHostId: string) => Boolean(hosts.get(relayHostId)?.control),
    /** Drops all sockets of one kind without a close frame. Without `kind` it drops all sockets, as in a restart. */
    drop: (kind?: SocketKind) => wire.drop(kind),
    /** Takes the relay offline, or brings it back with the same credentials. */
    setDown(down: boolean): void {
      isDown = down
      if (down) wire.drop()
    },
    /** Sends a message to every host on its control link, for example `{ type: 'drain' }`. */
    sendToHosts(message: string | object): void {
      for (const { control } of hosts.values()) control?.send(message)
    },
    /** Makes every invite and resume token expire. */
    forgetCredentials(): void {
      for (const { credentials } of hosts.values()) credentials.clear()
    },
  }
}
