import type { EngineClient } from '@pelmoria/contract'
import { dataUrl } from '../../attachments'

const CACHE_MAX = 24

/** The pictures that were shown last, each read once however often it is shown. */
export class SentPictures {
  /** By id, the latest shown last. */
  #reads = new Map<string, Promise<string>>()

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
    const read = client.call('attachment.read', { id }).then(dataUrl)
    // The next showing tries again.
    read.catch(() => this.#reads.delete(id))
    return read
  }
}
