import type { EngineClient } from '@pelmoria/contract'
import { dataUrl } from '../../attachments'

const CACHE_MAX = 24

/**
 * Reads one picture at a time, the one asked for last first. Over a phone's line all at once would hold up every answer
 * and card behind them.
 */
class ReadingLine {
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
    await null // until all the pictures that show together are in line
    for (let next = this.#waiting.pop(); next; next = this.#waiting.pop()) await next()
    this.#running = false
  }
}

/** The pictures that were shown last, each read once however often it is shown. */
export class SentPictures {
  /** By id, the latest shown last. */
  #reads = new Map<string, Promise<string>>()
  readonly #lines = new WeakMap<EngineClient, ReadingLine>()

  /** The picture as an address for the page. */
  read(client: EngineClient, id: string): Promise<string> {
    const read = this.#reads.get(id) ?? this.#start(client, id)
    this.#reads.delete(id)
    this.#reads.set(id, read)
    const [oldest] = this.#reads.keys()
    if (this.#reads.size > CACHE_MAX && oldest !== undefined) this.#reads.delete(oldest)
    return read
  }

  #start(client: EngineClient, id: string): Promise<string> {
    const line = this.#lines.get(client) ?? new ReadingLine()
    this.#lines.set(client, line)
    const read = line.add(() => client.call('attachment.read', { id })).then(dataUrl)
    // The next showing tries again.
    read.catch(() => this.#reads.delete(id))
    return read
  }
}
