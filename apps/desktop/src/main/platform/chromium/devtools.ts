import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Params<M extends keyof Commands> = Commands[M]['paramsType'][0]
type Listener = (params: never) => void

interface Call {
  method: string
  session: string | undefined
  timer: NodeJS.Timeout
  resolve(result: never): void
  reject(error: Error): void
}

interface Message {
  id?: number
  method?: string
  params?: object
  result?: object
  error?: { message: string }
  sessionId?: string
}

/** For calls without a time limit: the longest delay that a timer can have. */
export const FOR_EVER_MS = 2 ** 31 - 1

/** The connection to one target, or to the browser itself. */
export interface Session {
  /** Some calls never return while a page is not drawn, so each has a time limit. */
  send<M extends keyof Commands>(
    method: M,
    params?: Params<M>,
    ms?: number,
  ): Promise<Commands[M]['returnType']>
  on<E extends keyof Events>(event: E, run: (params: Events[E][0]) => void): void
}

/** The browser's DevTools protocol over a pair of pipes. Each message is JSON text that ends with a zero byte. */
export class DevTools {
  readonly browser: Session = this.session(undefined)
  private lastId = 0
  private readonly calls = new Map<number, Call>()
  private readonly listeners = new Map<string | undefined, Map<string, Listener[]>>()
  private chunks: Buffer[] = []
  /** True once the connection to the browser has ended. */
  closed = false

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.read(chunk))
    input.on('close', () => this.close())
    input.on('error', () => this.close())
    output.on('error', () => this.close())
  }

  session(id: string | undefined): Session {
    return {
      send: (method, params, ms = 30_000) => this.send(id, method, params, ms),
      on: (event, run) => {
        const events = this.listeners.get(id) ?? new Map<string, Listener[]>()
        this.listeners.set(id, events)
        events.set(event, [...(events.get(event) ?? []), run])
      },
    }
  }

  private send(session: string | undefined, method: string, params: unknown, ms: number): Promise<never> {
    return new Promise((resolve, reject) => {
      if (this.closed) return reject(new Error(`${method}: the browser has gone`))
      const id = ++this.lastId
      const timer = setTimeout(() => {
        this.calls.delete(id)
        reject(new Error(`${method}: no answer within ${ms} ms`))
      }, ms)
      this.calls.set(id, { method, session, timer, resolve, reject })
      this.output.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`)
    })
  }

  /** A zero byte ends each message. Its chunks are joined only at the end, since a message can be megabytes long. */
  private read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.chunks.push(chunk.subarray(start, end))
      const text = this.chunks.length === 1 ? this.chunks[0] : Buffer.concat(this.chunks)
      this.chunks = []
      start = end + 1
      this.receive(JSON.parse(String(text)) as Message)
    }
    if (start < chunk.length) this.chunks.push(chunk.subarray(start))
  }

  private receive(message: Message): void {
    if (message.id !== undefined) this.answer(message.id, message)
    for (const run of this.listeners.get(message.sessionId)?.get(message.method ?? '') ?? []) {
      try {
        run(message.params as never)
      } catch (error) {
        console.error(`[pelmoria] a listener of ${message.method} failed:`, error)
      }
    }
    if (message.method === 'Target.detachedFromTarget') {
      this.endSession((message.params as { sessionId: string }).sessionId)
    }
  }

  private answer(id: number, { result, error }: Message): void {
    const call = this.calls.get(id)
    if (!call) return // the call has already timed out
    this.calls.delete(id)
    clearTimeout(call.timer)
    if (error) call.reject(new Error(`${call.method}: ${error.message}`))
    else call.resolve(result as never)
  }

  private endSession(session: string): void {
    this.listeners.delete(session)
    this.failCalls((call) => call.session === session, 'the page has gone')
  }

  private close(): void {
    this.closed = true
    this.failCalls(() => true, 'the browser has gone')
  }

  private failCalls(matches: (call: Call) => boolean, why: string): void {
    for (const [id, call] of this.calls) {
      if (!matches(call)) continue
      this.calls.delete(id)
      clearTimeout(call.timer)
      call.reject(new Error(`${call.method}: ${why}`))
    }
  }
}
