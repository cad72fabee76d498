/** Distinguishes messages that arrive while the person is watching from those that were there before. */
export class SeenMessages {
  #ids: Set<string> | undefined
  /** The time of the newest message in the first list. */
  #since = 0

  isNew({ id, ts }: { id: string; ts: number }) {
    return this.#ids !== undefined && ts >= this.#since && !this.#ids.has(id)
  }

  /**
   * Call it with the whole list after each change. New messages are at the end; older ones that are loaded later are at
   * the start.
   */
  add(messages: readonly { id: string; ts?: number }[]) {
    if (messages.length === 0) return
    if (!this.#ids) {
      this.#ids = new Set(messages.map((message) => message.id))
      this.#since = messages.findLast(({ ts }) => ts !== undefined)?.ts ?? 0
    }
    for (let index = messages.length - 1; index >= 0; index--) {
      const id = messages[index]?.id ?? ''
      if (this.#ids.has(id)) break
      this.#ids.add(id)
    }
  }
}
