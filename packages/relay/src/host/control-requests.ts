/*
 * Matches answers to waiting requests by id and settles each request with a checked answer, a
 * refusal, a timeout or the connection's end. A waiter leaves the map before its promise settles,
 * which frees the id for reuse.
 */
import type { Fields } from '@pelmoria/contract'
import type { ZodType } from 'zod'
import { ControlErrorMessage } from '../wire'

const REQUEST_DEADLINE_MS = 10_000

interface Waiter {
  handle(answer: Fields): void
  fail(error: Error): void
}

/** Pending requests of a control connection, by `reqId`. */
export class ControlRequests {
  readonly #waiters = new Map<unknown, Waiter>()

  /** Resolves with the first answer that matches the schema. Throws at once when the id is in use. */
  expect<T>(reqId: string, schema: ZodType<T>): Promise<T> {
    if (this.#waiters.has(reqId)) throw new Error('relay_control_duplicate_request')
    return new Promise((resolve, reject) => {
      const forget = () => {
        clearTimeout(timer)
        this.#waiters.delete(reqId)
      }
      const fail = (error: Error) => {
        forget()
        reject(error)
      }
      const handle = (message: Fields) => {
        const refusal = ControlErrorMessage.safeParse(message).data
        if (refusal) return fail(new Error(refusal.code))
        const answer = schema.safeParse(message)
        // An answer of another shape is ignored, and the request goes on waiting until its
        // deadline.
        if (!answer.success) return
        forget()
        resolve(answer.data)
      }
      const timer = setTimeout(() => fail(new Error('relay_control_request_timeout')), REQUEST_DEADLINE_MS)
      this.#waiters.set(reqId, { handle, fail })
    })
  }

  handle(message: Fields): void {
    this.#waiters.get(message.reqId)?.handle(message)
  }

  /**
   * Each `fail` removes its own entry during the loop, which iterating a Map allows.
   */
  failAll(error: Error): void {
    for (const waiter of this.#waiters.values()) waiter.fail(error)
  }
}
