/** Tells the messages that come while the person watches from those that were there before. */
export class SeenMessages {
  #ids: Set<string> | undefined

  isNew(id: string) {
    return this.#ids !== undefined && !this.#ids.has(id)
  }

  /** Takes the whole list at every change. New messages stand at its end. */
  add(messages: readonly { id: string }[]) {
    if (messages.length === 0) return
    this.#ids ??= new Set(messages.map((message) => message.id))
    for (let index = messages.length - 1; index >= 0; index--) {
      const id = messages[index]?.id ?? ''
      if (this.#ids.has(id)) break
      this.#ids.add(id)
    }
  }
}
