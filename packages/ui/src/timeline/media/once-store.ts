import { PageStore } from '../../kit'

/** Caches one item for each medium. It is fetched once for each version of its source. */
export class OnceStore<Item> extends PageStore<{ items: ReadonlyMap<string, Item> }> {
  private readonly versions = new Map<string, string>()
  private isOpen = false

  /** `release` frees an item that is removed from the cache. */
  constructor(private readonly release: (item: Item) => void = () => {}) {
    super({ items: new Map() })
  }

  /** Allows fetching. The returned cleanup ends it and releases all items. */
  open(): () => void {
    this.isOpen = true
    return () => {
      this.isOpen = false
      for (const item of this.state.items.values()) this.release(item)
      this.versions.clear()
      this.set({ items: new Map() })
    }
  }

  /** A fetch that resolves to undefined stores nothing. */
  protected fetchOnce(media: string, version: string, fetch: () => Promise<Item | undefined>): void {
    if (!this.isOpen || this.versions.get(media) === version) return
    this.versions.set(media, version)
    fetch().then((item) => {
      if (item === undefined) return
      if (this.versions.get(media) !== version) return this.release(item)
      const old = this.state.items.get(media)
      this.set({ items: new Map(this.state.items).set(media, item) })
      if (old !== undefined) this.release(old)
    })
  }
}
