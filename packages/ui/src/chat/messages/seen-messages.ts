/** Tells the messages that come while the person watches from those that were there before. */
export class SeenMessages {
  #ids: Set<string> | undefined
  /** The newest time among those that were there before. */
  #since = 0

  isNew({ id, ts }: { id: string; ts: number }) {
    return this.#ids !== undefined && ts >= this.#since && !this.#ids.has(id)
  }

  /** Takes the whole list at every change. New messages stand at its end, older ones that are read later before it. */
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
