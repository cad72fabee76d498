import { setImmediate as nextTurn } from 'node:timers/promises'
import { CHARS_PER_TURN } from '../turns'

/** Messages to send. While a promise is pending, later messages wait too. */
type Texts = Iterable<string> | Promise<Iterable<string>>

/** Sends messages in the given order, and lets the event loop run between long ones. */
export class Outbox {
  readonly #send: (text: string) => void
  readonly #waiting: { texts: Texts; sourceLength: number }[] = []
  #sent: Promise<void> = Promise.resolve()
  #closed = false

  constructor(send: (text: string) => void) {
    this.#send = send
  }

  /**
   * Sends short messages at once if nothing is waiting. Resolves when the messages are sent or dropped. `sourceLength`
   * is the length of the text that is split while `texts` is iterated; 0 if there is none. Before a long one, other
   * work can run.
   */
  add(texts: Texts, sourceLength = 0): Promise<void> {
    if (!this.#closed && this.#waiting.push({ texts, sourceLength }) === 1) this.#sent = this.#sendWaiting()
    return this.#sent
  }

  close(): void {
    this.#closed = true
  }

  async #sendWaiting(): Promise<void> {
    let chars = 0
    for (; this.#waiting[0]; this.#waiting.shift()) {
      const { texts, sourceLength } = this.#waiting[0]
      if (sourceLength >= CHARS_PER_TURN) await nextTurn()
      for (const text of texts instanceof Promise ? await texts : texts) {
        chars += text.length
        if (chars >= CHARS_PER_TURN) {
          chars = 0
          await nextTurn()
        }
        if (this.#closed) return
        this.#send(text)
      }
    }
  }
}
