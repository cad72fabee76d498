/** A queue filled from callbacks and read by one loop: `for await (const item of channel)`. */
export class Channel<T> implements AsyncIterableIterator<T> {
  private readonly items: T[] = []
  private readonly waiters: ((next: IteratorResult<T, undefined>) => void)[] = []
  private ended = false

  /** Adds an item. After `end` it is dropped. */
  push(item: T): void {
    if (this.ended) return
    const waiter = this.waiters.shift()
    if (waiter) waiter({ value: item, done: false })
    else this.items.push(item)
  }

  /** Ends the loop after the items that were pushed before. */
  end(): void {
    this.ended = true
    for (const waiter of this.waiters.splice(0)) waiter({ value: undefined, done: true })
  }

  next(): Promise<IteratorResult<T, undefined>> {
    const item = this.items.shift()
    if (item !== undefined) return Promise.resolve({ value: item, done: false })
    if (this.ended) return Promise.resolve({ value: undefined, done: true })
    return new Promise((resolve) => this.waiters.push(resolve))
  }

  [Symbol.asyncIterator](): this {
    return this
  }
}
