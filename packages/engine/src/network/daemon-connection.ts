import type { Socket } from 'node:net'
import { type Fields, fields, parseJson } from '@pelmoria/contract'
import { readLines } from '../process'

interface WaitingCall {
  resolve(answer: Fields): void
  reject(error: Error): void
}

/** One connection to the daemon: a JSON record on each line, answers matched by their id. */
export class DaemonConnection {
  private readonly waiting = new Map<unknown, WaitingCall>()
  /** The error for all further calls, once the connection has ended. */
  private endError: Error | undefined

  constructor(
    private readonly socket: Socket,
    onEnd: () => void,
  ) {
    let why = new Error('pelmoria-network connection closed')
    socket.on('error', (error) => {
      why = error
    })
    readLines(socket, (line) => this.receive(line)).then(() => {
      this.endError = why
      for (const { reject } of this.waiting.values()) reject(why)
      onEnd()
    })
  }

  ask(id: number, op: string, more: object): Promise<Fields> {
    return new Promise((resolve, reject) => {
      if (this.endError) return reject(this.endError)
      this.waiting.set(id, { resolve, reject })
      this.socket.write(`${JSON.stringify({ ...more, id, op })}\n`)
    })
  }

  end(): void {
    this.socket.destroy()
  }

  private receive(line: string): void {
    const answer = fields(parseJson(line))
    this.waiting.get(answer.id)?.resolve(answer)
    this.waiting.delete(answer.id)
  }
}
