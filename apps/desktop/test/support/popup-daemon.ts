import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { connect } from 'node:net'
import path from 'node:path'
import { runProcess } from '@pelmoria/engine/basics'

/** The network daemon's side of the pop-up socket, for an application with this home folder. */
export const popupDaemon = (home: string) => {
  const file = path.join(home, '.pelmoria', 'network', 'app.json')
  const registration = (): { pid: number; command: string[]; env: Record<string, string> } =>
    JSON.parse(readFileSync(file, 'utf8'))

  return {
    file,
    registration,
    /** Runs the registered command, as the daemon does. */
    request: (args: string[], otherEnv?: Record<string, string>) => {
      const { command, env } = registration()
      const [program = '', ...rest] = command
      return runProcess(program, [...rest, ...args], { env: { ...env, ...otherEnv } })
    },
    /** Writes these lines to the socket without knowing the key. Returns everything that comes back. */
    stranger: async (...lines: unknown[]): Promise<string> => {
      const socket = connect(String(registration().env.PELMORIA_APP_POPUP_SOCKET)).setEncoding('utf8')
      let received = ''
      socket.on('data', (text) => {
        received += text
      })
      socket.write(lines.map((line) => `${JSON.stringify(line)}\n`).join(''))
      await once(socket, 'close')
      return received
    },
  }
}
