import http from 'node:http'
import https from 'node:https'
import { type ClientOptions, WebSocket } from 'ws'

export const NORMAL_CLOSE = 1000

/** How long a close waits for the relay's answer before the socket is dropped. */
const CLOSE_TIMEOUT_MS = 3000

/** A socket to the relay. Its errors need no listener, since a close follows each. */
export const openSocket = (
  url: string,
  options: Pick<ClientOptions, 'headers'> & { maxPayload: number },
  WebSocketImpl = WebSocket,
): WebSocket => {
  const { globalAgent } = url.startsWith('wss:') ? https : http
  const { proxyEnv } = (globalAgent as { options?: { proxyEnv?: object } }).options ?? {}
  const fixed = {
    perMessageDeflate: false,
    closeTimeout: CLOSE_TIMEOUT_MS,
    // Left to itself the socket would take no proxy.
    ...(proxyEnv && { agent: globalAgent }),
  }
  return new WebSocketImpl(url, { ...fixed, ...options }).on('error', () => {})
}

export const closeSocket = (socket: WebSocket, reason: string, code = NORMAL_CLOSE): void => {
  try {
    socket.close(code, reason)
  } catch {
    socket.terminate()
  }
}
