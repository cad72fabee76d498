import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'

/** Has a server listen on the loopback address, and gives its own. */
export const listen = async (server: Server): Promise<string> => {
  // Only the client ends an idle connection. In a process that has stalled, the server's overdue timer would end it just
  // as the next request goes out on it.
  server.keepAliveTimeout = 0
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}
