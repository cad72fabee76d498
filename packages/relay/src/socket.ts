import http from 'node:http'
import https from 'node:https'
import { type ClientOptions, WebSocket } from 'ws'

export const NORMAL_CLOSE = 1000

/** How long to wait for the relay's close frame before the socket is terminated. */
const CLOSE_TIMEOUT_MS = 3000

/** Opens a socket to the relay. Errors need no listener, since a close event follows each one. */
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
    // By default the socket would ignore the proxy settings.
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
