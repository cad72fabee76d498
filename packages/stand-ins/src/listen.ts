import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'

/** Starts a server on the loopback address; returns its URL. */
export const listen = async (server: Server): Promise<string> => {
  // Only the client may close idle connections. After this process was blocked, the server's overdue timer would close
  // a connection just as the next request is sent on it.
  server.keepAliveTimeout = 0
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/** Closes a server together with its open connections. */
export const closeServer = (server: Server): Promise<void> =>
  new Promise((resolve) => server.close(() => resolve()).closeAllConnections())
