/** For how long a frame may use the person's last click or key press. */
const FRESH_MS = 2000

/** Keys that move between controls or press one. Any other key writes text. */
const NOT_TYPING = /^(Tab|Shift|Enter|Arrow.*| )$/

/**
 * What the person has done in one frame, as its page reports it. An act is a click, or Enter or Space on a control, and
 * lets the frame do one thing in the person's name.
 */
export class FrameActs {
  /** The time of the last act, if the frame has not used it yet. */
  #actAt: number | undefined
  /**
   * Whether the person has entered the frame by pointer or Tab. If not, keys pressed in it may be meant for the chat,
   * since a frame can take the focus by itself.
   */
  #entered = false
  #typing = false
  #wasUsed = false

  get entered(): boolean {
    return this.#entered
  }

  /** Whether the person has ever pressed or typed anything here. Only such a page may run on while it is not shown. */
  get wasUsed(): boolean {
    return this.#wasUsed
  }

  recordEvent(type: unknown, key: unknown, now = performance.now()): void {
    this.#wasUsed = true
    if (type === 'mousedown' || (type === 'keyup' && key === 'Tab')) {
      this.#entered = true
      this.#typing = false
    }
    if (type === 'keydown' && !NOT_TYPING.test(String(key))) this.#typing = true

    const presses = type === 'keydown' && (key === 'Enter' || (key === ' ' && !this.#typing))
    // A long press may outlast `FRESH_MS`, so the release renews the act.
    const releases =
      (type === 'mouseup' || (type === 'keyup' && key === ' ' && !this.#typing)) && this.#hasUnusedAct
    if (type === 'mousedown' || (presses && this.#entered) || releases) this.#actAt = now
  }

  /** Forgets the last act, since the person has turned to something outside the frame. */
  personLeft(): void {
    this.#entered = false
    this.#actAt = undefined
  }

  /** Returns whether there was a fresh act, and uses it up. */
  consume(now = performance.now()): boolean {
    const fresh = this.#actAt !== undefined && now - this.#actAt <= FRESH_MS
    this.#actAt = undefined
    return fresh
  }

  get #hasUnusedAct(): boolean {
    return this.#actAt !== undefined
  }
}
