/*
 * Binds both sockets to free ports on the loopback address and returns a live array that grows
 * with each connection or datagram, so read it after the action under test.
 */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { onTestFinished } from 'vitest'

/** Opens a TCP and a UDP port that record everything that reaches them. */
export const listenOutside = async () => {
  const reached: string[] = []
  const tcp = createServer((socket) => {
    reached.push('a connection')
    socket.destroy()
  }).listen(0, '127.0.0.1')
  const udp = createSocket('udp4', () => reached.push('a datagram')).bind(0, '127.0.0.1')
  await Promise.all([once(tcp, 'listening'), once(udp, 'listening')])
  // Registers the cleanup with the running test, so call this inside one.
  onTestFinished(() => void [tcp.close(), udp.close()])
  const url = `https://127.0.0.1:${(tcp.address() as AddressInfo).port}/`
  return { reached, url, stun: `stun:127.0.0.1:${udp.address().port}` }
}
