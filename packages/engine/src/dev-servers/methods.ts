import { connect } from 'node:net'
import type { DevServerMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'

/** Where the usual tools of web developers listen. */
const PORTS = [
  3000, 3001, 3002, 3214, 4000, 4200, 4321, 5000, 5173, 5174, 5175, 8000, 8080, 8081, 8787, 8888, 9000,
]
const ANSWER_MS = 300
/** Where "localhost" leads. Some tools listen only on the first one that the system names, which may be the newer. */
const HOSTS = ['127.0.0.1', '::1']

const answers = (port: number, host: string): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(port, host)
    const finish = (accepted: boolean) => {
      socket.destroy()
      resolve(accepted)
    }
    // After a stall the limit fires first, although the connection may be there already.
    socket.setTimeout(ANSWER_MS, () => setImmediate(finish, false))
    socket.once('connect', () => finish(true)).once('error', () => finish(false))
  })

const accepts = async (port: number): Promise<boolean> =>
  (await Promise.all(HOSTS.map((host) => answers(port, host)))).includes(true)

export const devServerMethods = (ports: readonly number[] = PORTS): Handlers<DevServerMethods> => ({
  'dev.servers': async () => {
    const accepted = await Promise.all(ports.map(accepts))
    return { urls: ports.filter((_, index) => accepted[index]).map((port) => `http://localhost:${port}`) }
  },
})
