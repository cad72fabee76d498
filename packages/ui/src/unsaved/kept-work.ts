import { isLasting } from '../chat/composer/draft-key'

const NAME = 'pelmoria.kept.'

/** What has a key that holds in this window only, and what found no room in the storage. */
const here = new Map<string, unknown>()

/** Conversations that are deleted. What their last screens leave is dropped. */
const deleted = new Set<string>()

const storage = (place: string) => (isLasting(place) ? globalThis.window?.localStorage : undefined)

/**
 * What the person has not saved and whose screen has gone. The next screen of the place goes on with it, also in another
 * window: a tool can pop out, and its window can close. A place begins with the conversation's key of `draftKeyOf`.
 */
export const keptWork = {
  /** Nothing takes away what was kept. */
  put(place: string, work: object | undefined): void {
    here.delete(place)
    storage(place)?.removeItem(NAME + place)
    if (!work || deleted.has(place.slice(0, place.lastIndexOf(':')))) return
    try {
      const shared = storage(place)
      if (shared) shared.setItem(NAME + place, JSON.stringify(work))
      else here.set(place, work)
    } catch {
      here.set(place, work)
    }
  },

  has: (place: string): boolean => here.has(place) || Boolean(storage(place)?.getItem(NAME + place)),

  /** For work that is kept all the while it is written. */
  get<Work extends object>(place: string): Work | undefined {
    const text = storage(place)?.getItem(NAME + place)
    return text ? JSON.parse(text) : (here.get(place) as Work | undefined)
  },

  take<Work extends object>(place: string): Work | undefined {
    const work = keptWork.get<Work>(place)
    keptWork.put(place, undefined)
    return work
  },

  /** For a conversation that is deleted, by its key of `draftKeyOf`. */
  forget(conversation: string): void {
    deleted.add(conversation)
    const kept = Object.keys(storage(conversation) ?? {}).filter((key) => key.startsWith(NAME))
    for (const place of [...here.keys(), ...kept.map((key) => key.slice(NAME.length))]) {
      if (place.startsWith(`${conversation}:`)) keptWork.put(place, undefined)
    }
  },

  /** Calls back when another window has left work at the place. */
  onLeft(place: string, run: () => void): () => void {
    const changed = ({ key, newValue }: StorageEvent) => newValue !== null && key === NAME + place && run()
    globalThis.window?.addEventListener('storage', changed)
    return () => globalThis.window?.removeEventListener('storage', changed)
  },
}

const ending = new Set<Promise<unknown>>()

/** Work that began as its screen went. A window that closes waits for it. */
export const lastWork = {
  add(work: Promise<unknown>): void {
    ending.add(work)
    const done = () => ending.delete(work)
    work.then(done, done)
  },
  async ended(): Promise<void> {
    while (ending.size > 0) await Promise.allSettled(ending)
  },
}
