import { type Fields, RemoteCallError } from '@pelmoria/contract'
import { CALL_TEXT } from './texts'

/** How long a large request may take to leave on a slow line. */
const LEAVE_MS = 3 * 60_000
/** Longer than it takes to notice that the line is dead. */
const LATE_MS = 15_000

/** How a request is sent again when its line was lost. */
export interface Repeats {
  /** How long it waits for the next line. */
  waitMs: number
  /** Set for a call that changes something. Only the run of the application that got it first knows not to do it twice. */
  change?: { run: string; once: string }
}

interface PendingCall {
  resolve(result: unknown): void
  reject(error: RemoteCallError): void
  timeoutMs: number
  timer: NodeJS.Timeout
  request: (Repeats & { text: string }) | undefined
}

/** The calls that wait for their reply. Each ends once; a later reply finds nothing. */
export class PendingCalls {
  readonly #calls = new Map<string, PendingCall>()
  #done: string[] = []

  constructor(
    /** Meanwhile no reply counts as missing. */
    private readonly isReceiving: () => boolean,
    /** The reply to a change is late. If the line proves to be dead, the change is repeated over the next one. */
    private readonly onLate: () => void,
  ) {}

  expect(id: string, timeoutMs: number, request?: PendingCall['request']): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { resolve, reject, timeoutMs, timer: this.#giveUpIn(LEAVE_MS, id), request })
    })
  }

  /** The request has left. Only now the time for its reply begins. */
  sent(id: string): void {
    const call = this.#calls.get(id)
    if (call) restart(call, this.#giveUpIn(call.timeoutMs, id))
  }

  /** Ends the call that the reply names; false when none waits. */
  settle(reply: Fields): boolean {
    const call = this.#take(String(reply.id))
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

  /** The line is lost. What can be sent again waits for the next one. */
  hold(): void {
    for (const [id, call] of this.#calls) {
      if (!call.request) {
        this.#fail(id)
        continue
      }
      const timer = setTimeout(() => this.#fail(id), call.request.waitMs)
      restart(call, timer)
    }
  }

  /** Sends what the last line may have lost to the PC, whose application now has the id `run`. */
  repeat(run: string | undefined, send: (id: string, text: string) => void): void {
    for (const [id, call] of this.#calls) {
      const { request } = call
      if (request && (!request.change || request.change.run === run)) {
        restart(call, this.#giveUpIn(LEAVE_MS, id))
        send(id, request.text)
      } else {
        this.#fail(id)
      }
    }
  }

  failAll(message: string): void {
    for (const id of this.#calls.keys()) this.#fail(id, message)
  }

  /** The changes that have ended since the last call of this. */
  takeDone(): string[] {
    const done = this.#done
    this.#done = []
    return done
  }

  #fail(id: string, message = CALL_TEXT.lost): void {
    this.#take(id)?.reject(new RemoteCallError(message, 'disconnected'))
  }

  #giveUpIn(ms: number, id: string, isLate = false): NodeJS.Timeout {
    return setTimeout(() => {
      const call = this.#calls.get(id)
      if (call && this.isReceiving()) {
        call.timer = this.#giveUpIn(ms, id, isLate)
      } else if (call?.request?.change && !isLate) {
        call.timer = this.#giveUpIn(LATE_MS, id, true)
        this.onLate()
      } else {
        this.#take(id)?.reject(new RemoteCallError(CALL_TEXT.noAnswer, 'timeout'))
      }
    }, ms)
  }

  #take(id: string): PendingCall | undefined {
    const call = this.#calls.get(id)
    clearTimeout(call?.timer)
    this.#calls.delete(id)
    if (call?.request?.change) this.#done.push(call.request.change.once)
    return call
  }
}

const restart = (call: PendingCall, timer: NodeJS.Timeout): void => {
  clearTimeout(call.timer)
  call.timer = timer
}
