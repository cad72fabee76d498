import { isLasting } from './draft-key'
import { storeText } from './store-text'

const NAME = 'pelmoria.kept.'

/**
 * What this window has put or read. Without `text` it is not in the storage: its key holds in this window only, or there
 * was no room.
 */
const known = new Map<string, { work: unknown; text: string | null }>()

const listeners = new Set<() => void>()

/** Conversations that are deleted. What their last screens leave is dropped. */
const deleted = new Set<string>()

const storage = (place: string) => (isLasting(place) ? globalThis.window?.localStorage : undefined)

/**
 * What the person has not saved and whose screen has gone. The next screen of the place goes on with it, also in another
 * window: a tool can pop out, and its window can close. A place begins with the conversation's key of `draftKeyOf`.
 */
export const keptWork = {
  /** `undefined` takes away what was kept. */
  put(place: string, work: unknown): void {
    known.delete(place)
    if (isLasting(place)) storeText(NAME + place, '')
    if (work !== undefined && !deleted.has(place.slice(0, place.lastIndexOf(':')))) {
      const text = isLasting(place) ? JSON.stringify(work) : ''
      known.set(place, { work, text: text && storeText(NAME + place, text) ? text : null })
    }
    for (const changed of listeners) changed()
  },

  /** Gives the same record until it changes. */
  get<Work>(place: string): Work | undefined {
    const text = storage(place)?.getItem(NAME + place) ?? null
    const last = known.get(place)
    if (last?.text === text) return last.work as Work
    if (text === null) return // another window has taken it
    const work = JSON.parse(text)
    known.set(place, { work, text })
    return work
  },

  take<Work>(place: string): Work | undefined {
    const work = keptWork.get<Work>(place)
    keptWork.put(place, undefined)
    return work
  },

  /** For a conversation that is deleted, by its key of `draftKeyOf`. */
  forget(conversation: string): void {
    deleted.add(conversation)
    const kept = Object.keys(storage(conversation) ?? {}).filter((key) => key.startsWith(NAME))
    for (const place of [...known.keys(), ...kept.map((key) => key.slice(NAME.length))]) {
      if (place.startsWith(`${conversation}:`)) keptWork.put(place, undefined)
    }
  },

  /** Calls back after every change in this window. */
  subscribe(changed: () => void): () => void {
    listeners.add(changed)
    return () => void listeners.delete(changed)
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
