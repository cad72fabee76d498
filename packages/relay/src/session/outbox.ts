import { setImmediate as nextTurn } from 'node:timers/promises'

/** Sealing this many characters takes a few milliseconds. */
const CHARS_PER_TURN = 200_000

/** Sends texts in the order given, and lets the event loop run between long ones. */
export class Outbox {
  readonly #send: (text: string) => void
  readonly #waiting: Iterable<string>[] = []
  #sent: Promise<void> = Promise.resolve()
  #closed = false

  constructor(send: (text: string) => void) {
    this.#send = send
  }

  /** Starts at once when nothing is ahead; settles when the texts are sent or dropped. */
  add(texts: Iterable<string>): Promise<void> {
    if (!this.#closed && this.#waiting.push(texts) === 1) this.#sent = this.#sendWaiting()
    return this.#sent
  }

  close(): void {
    this.#closed = true
  }

  async #sendWaiting(): Promise<void> {
    let chars = 0
    for (; this.#waiting[0]; this.#waiting.shift()) {
      for (const text of this.#waiting[0]) {
        if (this.#closed) return
        this.#send(text)
        chars += text.length
        if (chars < CHARS_PER_TURN) continue
        chars = 0
        await nextTurn()
      }
    }
  }
}
