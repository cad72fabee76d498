import { type Fields, RemoteCallError } from '@pelmoria/contract'
import { CALL_TEXT } from './texts'

/** How long a large request may take to leave on a slow line. */
const LEAVE_MS = 3 * 60_000

interface PendingCall {
  resolve(result: unknown): void
  reject(error: RemoteCallError): void
  timeoutMs: number
  timer: NodeJS.Timeout
}

/** The calls that wait for their reply. Each ends once; a later reply finds nothing. */
export class PendingCalls {
  readonly #calls = new Map<unknown, PendingCall>()

  /** While `isReceiving` no reply counts as missing. */
  constructor(private readonly isReceiving: () => boolean) {}

  expect(id: string, timeoutMs: number): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { resolve, reject, timeoutMs, timer: this.#giveUpIn(LEAVE_MS, id) })
    })
  }

  /** The request has left. Only now the time for its reply begins. */
  sent(id: string): void {
    const call = this.#calls.get(id)
    if (!call) return
    clearTimeout(call.timer)
    call.timer = this.#giveUpIn(call.timeoutMs, id)
  }

  /** Ends the call that the reply names; false when none waits. */
  settle(reply: Fields): boolean {
    const call = this.#take(reply.id)
    if (!('error' in reply)) call?.resolve(reply.result)
    else
      call?.reject(
        new RemoteCallError(String(reply.error), typeof reply.code === 'string' ? reply.code : null),
      )
    return call !== undefined
  }

  /** A long reply is coming in, and holds back those behind it. */
  extendAll(): void {
    for (const { timer } of this.#calls.values()) timer.refresh()
  }

  failAll(message: string): void {
    for (const id of this.#calls.keys()) this.#take(id)?.reject(new RemoteCallError(message, 'disconnected'))
  }

  #giveUpIn(ms: number, id: string): NodeJS.Timeout {
    return setTimeout(() => {
      const call = this.#calls.get(id)
      if (call && this.isReceiving()) call.timer = this.#giveUpIn(ms, id)
      else this.#take(id)?.reject(new RemoteCallError(CALL_TEXT.noAnswer, 'timeout'))
    }, ms)
  }

  #take(id: unknown): PendingCall | undefined {
    const call = this.#calls.get(id)
    clearTimeout(call?.timer)
    this.#calls.delete(id)
    return call
  }
}
