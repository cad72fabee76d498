import { type Fields, RemoteCallError } from '@pelmoria/contract'
import { CALL_TEXT } from './texts'

interface PendingCall {
  resolve(result: unknown): void
  reject(error: RemoteCallError): void
  timer: NodeJS.Timeout
}

/** The calls that wait for their reply. Each ends once; a later reply finds nothing. */
export class PendingCalls {
  readonly #calls = new Map<unknown, PendingCall>()

  expect(id: string, timeoutMs: number): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const giveUp = () => this.#take(id)?.reject(new RemoteCallError(CALL_TEXT.noAnswer, 'timeout'))
      this.#calls.set(id, { resolve, reject, timer: setTimeout(giveUp, timeoutMs) })
    })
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

  failAll(message: string): void {
    for (const id of this.#calls.keys()) this.#take(id)?.reject(new RemoteCallError(message, 'disconnected'))
  }

  #take(id: unknown): PendingCall | undefined {
    const call = this.#calls.get(id)
    clearTimeout(call?.timer)
    this.#calls.delete(id)
    return call
  }
}
