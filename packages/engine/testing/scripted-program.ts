import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'
import type { Start } from '../src/process'

type Params = Record<string, unknown>

/** The program's reply to each request: a result, or an error that is thrown. Undefined: it never replies. */
export type Answers = Record<string, (params: Params) => object | undefined>

interface Message {
  id?: unknown
  method?: string
  params?: Params
  result?: unknown
  error?: unknown
}

/** A JSON-RPC program that a test plays within this process. It ends when its input is closed. */
export class ScriptedProgram {
  /** All messages that the program received, oldest first. */
  readonly heard: Message[] = []
  args: readonly string[] = []
  private readonly process = Object.assign(new EventEmitter(), {
    stdin: new PassThrough(),
    stdout: new PassThrough(),
    stderr: new PassThrough(),
  })
  private asked = 0

  constructor(public answers: Answers) {}

  readonly start: Start = (_program, args) => {
    this.args = args
    const { stdin } = this.process
    stdin.on('data', (lines: Buffer) => {
      for (const line of String(lines).trim().split('\n')) this.receive(JSON.parse(line))
    })
    stdin.on('end', () => this.exit(null))
    return this.process as unknown as ChildProcess
  }

  say(...messages: object[]): void {
    this.process.stdout.write(messages.map((message) => `${JSON.stringify(message)}\n`).join(''))
  }

  /** Sends a request to the other side. Its reply appears in `heard`. */
  ask(method: string, params: object): number {
    const id = this.asked++
    this.say({ id, method, params })
    return id
  }

  /** The other side's reply to a request. */
  answerTo(id: number): Message | undefined {
    return this.heard.find((message) => message.id === id && !message.method)
  }

  /** The params of all received requests and notifications of this method. */
  received(method: string): (Params | undefined)[] {
    return this.heard.filter((message) => message.method === method).map(({ params }) => params)
  }

  exit(code: number | null): void {
    const { stdout, stderr } = this.process
    stdout.end()
    stderr.end()
    this.process.emit('exit', code)
  }

  private async receive(message: Message): Promise<void> {
    this.heard.push(message)
    const { id, method, params = {} } = message
    if (id === undefined || !method) return
    await null // A real program never replies before the whole request was written.
    try {
      const result = this.answers[method]?.(params)
      if (result) this.say({ id, result })
    } catch (error) {
      const { code, message, data } = error as Params
      this.say({ id, error: { code, message, data } })
    }
  }
}
