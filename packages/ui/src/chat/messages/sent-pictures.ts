import type { EngineClient } from '@pelmoria/contract'
import { dataUrl } from '../../attachments'

const CACHE_MAX = 24

/**
 * Loads one picture at a time, the latest request first. Over a phone's connection, loading all at once would delay
 * every answer and card behind them.
 */
class ReadQueue {
  readonly #waiting: (() => Promise<unknown>)[] = []
  #running = false

  add<Result>(read: () => Promise<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      this.#waiting.push(() => read().then(resolve, reject))
      if (!this.#running) void this.#run()
    })
  }

  async #run() {
    this.#running = true
    await null // lets all pictures that are rendered together join the queue first
    for (let next = this.#waiting.pop(); next; next = this.#waiting.pop()) await next()
    this.#running = false
  }
}

/** A cache of the pictures that were shown last. A cached picture is loaded only once. */
export class SentPictures {
  /** By id, in the order of their last use. */
  #reads = new Map<string, Promise<string>>()
  readonly #queues = new WeakMap<EngineClient, ReadQueue>()

  /** The picture as a data URL. */
  read(client: EngineClient, id: string): Promise<string> {
    const read = this.#reads.get(id) ?? this.#load(client, id)
    this.#reads.delete(id)
    this.#reads.set(id, read)
    const [oldest] = this.#reads.keys()
    if (this.#reads.size > CACHE_MAX && oldest !== undefined) this.#reads.delete(oldest)
    return read
  }

  #load(client: EngineClient, id: string): Promise<string> {
    const queue = this.#queues.get(client) ?? new ReadQueue()
    this.#queues.set(client, queue)
    const read = queue.add(() => client.call('attachment.read', { id })).then(dataUrl)
    // After a failure, the picture is loaded again when it is shown next.
    read.catch(() => this.#reads.delete(id))
    return read
  }
}
