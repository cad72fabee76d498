import { Listeners } from '../kit/page-store'
import { isLasting } from './draft-key'

const NAME = 'pelmoria.kept.'

/**
 * What this window last stored or read, and the text that the storage then had. `text` is null for work that is kept
 * only in this window, and older than `work` if the storage was full.
 */
const known = new Map<string, { work: unknown; text: string | null }>()

const listeners = new Listeners()

/** Deleted conversations. What their last screens try to store is dropped. */
const deleted = new Set<string>()

const storage = (place: string) => (isLasting(place) ? globalThis.window?.localStorage : undefined)

/** Stores the text. Returns what the storage then contains: the earlier text if the storage is full. */
const store = (place: string, text: string): string | null => {
  const lasting = storage(place)
  if (!lasting) return null
  try {
    lasting.setItem(NAME + place, text)
    return text
  } catch {
    return lasting.getItem(NAME + place)
  }
}

/**
 * Unsaved work that outlives its screen. The next screen with the same place restores it, also in a tool's own window.
 * A place begins with the conversation's `draftKeyOf`.
 */
export const keptWork = {
  /** Work that is `undefined` or equals `empty` removes what was stored. */
  put(place: string, work: unknown, empty?: unknown): void {
    const text: string | undefined = JSON.stringify(work)
    const isNone = text === undefined || text === JSON.stringify(empty)
    const conversation = place.slice(0, place.lastIndexOf(':'))
    if (isNone || deleted.has(conversation)) {
      known.delete(place)
      storage(place)?.removeItem(NAME + place)
    } else known.set(place, { work, text: store(place, text) })
    listeners.notify()
  },

  /** Returns the same object until the work changes. */
  get<Work>(place: string): Work | undefined {
    const text = storage(place)?.getItem(NAME + place) ?? null
    const last = known.get(place)
    if (last?.text === text) return last.work as Work
    if (text === null) return // another window has removed it
    const work = JSON.parse(text)
    known.set(place, { work, text })
    return work
  },

  take<Work>(place: string): Work | undefined {
    const work = keptWork.get<Work>(place)
    if (work !== undefined) keptWork.put(place, undefined)
    return work
  },

  /** Removes everything that belongs to a deleted conversation, given by its `draftKeyOf`. */
  forget(conversation: string): void {
    deleted.add(conversation)
    const kept = Object.keys(storage(conversation) ?? {}).filter((key) => key.startsWith(NAME))
    for (const place of [...known.keys(), ...kept.map((key) => key.slice(NAME.length))]) {
      if (place.startsWith(`${conversation}:`)) keptWork.put(place, undefined)
    }
  },

  /** Calls the listener after every change in this window. Returns the unsubscribe function. */
  subscribe: listeners.subscribe,

  /** Calls `changed` after every change in another window. Returns the unsubscribe function. */
  subscribeOthers(changed: () => void): () => void {
    globalThis.window?.addEventListener('storage', changed)
    return () => globalThis.window?.removeEventListener('storage', changed)
  },
}

const pending = new Set<Promise<unknown>>()

/** Saves that a closing window waits for. */
export const lastWork = {
  add(work: Promise<unknown>): void {
    pending.add(work)
    const done = () => pending.delete(work)
    work.then(done, done)
  },
  async whenEnded(): Promise<void> {
    while (pending.size > 0) await Promise.allSettled(pending)
  },
}
