import { connect } from 'node:net'
import type { DevServerMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'

/** Ports on which the usual web development servers listen. */
const PORTS = [
  3000, 3001, 3002, 3214, 4000, 4200, 4321, 5000, 5173, 5174, 5175, 8000, 8080, 8081, 8787, 8888, 9000,
]
const ANSWER_MS = 300
/** The addresses of "localhost". Some servers listen on only one of them, which may be the IPv6 address. */
const HOSTS = ['127.0.0.1', '::1']

const isListening = (port: number, host: string): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(port, host)
    const finish = (accepted: boolean) => {
      socket.destroy()
      resolve(accepted)
    }
    // After a stall of the engine, the timeout may fire before the "connect" event of an open connection. So let that
    // event come first.
    socket.setTimeout(ANSWER_MS, () => setImmediate(finish, false))
    socket.once('connect', () => finish(true)).once('error', () => finish(false))
  })

const isPortOpen = async (port: number): Promise<boolean> =>
  (await Promise.all(HOSTS.map((host) => isListening(port, host)))).includes(true)

export const devServerMethods = (ports: readonly number[] = PORTS): Handlers<DevServerMethods> => ({
  'dev.servers': async () => {
    const accepted = await Promise.all(ports.map(isPortOpen))
    return { urls: ports.filter((_, index) => accepted[index]).map((port) => `http://localhost:${port}`) }
  },
})
