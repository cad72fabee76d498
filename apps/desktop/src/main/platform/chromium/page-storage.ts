import { readFile, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { parseJson } from '@pelmoria/contract'
import type { Session } from './devtools'
import type { ArrivedPage } from './window-arrivals'

/** Typing changes the storage with each key. */
const SAVE_AFTER_MS = 5000
/** The time limit for the last copy before the browser ends. */
const LAST_SAVE_MS = 2000

/** The item in which a storage notes the copy that it has taken over. */
const TAKEN_OVER = 'pelmoria.restored'

type Items = Record<string, string>

interface StorageCopy {
  origin: string
  items: Items
  takenAt: number
  /** What the storages of other origins contained when they were taken over. */
  others?: Record<string, Items>
}

/**
 * A copy of the pages' local storage. The browser keeps that storage by origin, and the installed app has another
 * origin than ordinary app windows. Whichever of them opens next starts with what the last one has kept.
 */
export class PageStorage {
  /** The loaded pages, all of one origin and so with the same storage. */
  private readonly pages = new Map<Session, string>()
  private saving: Promise<void> | undefined

  private constructor(
    private readonly file: string,
    private copy: StorageCopy | undefined,
  ) {}

  static async read(profile: string): Promise<PageStorage> {
    const file = path.join(profile, 'pelmoria-page-storage.json')
    const text = await readFile(file, 'utf8').catch(() => '') // no file before the first page
    return new PageStorage(file, (parseJson(text) as StorageCopy | undefined) ?? undefined)
  }

  /** Call it before the page's document loads. */
  follow({ session, closed }: ArrivedPage, origin: string): void {
    const { copy } = this
    const failed = () => {} // the window is closed already
    if (copy && copy.origin !== origin) {
      const change = [TAKEN_OVER, String(copy.takenAt), copy.items, copy.others?.[origin] ?? {}]
      const source = `
        if (globalThis.top === globalThis && location.origin === ${JSON.stringify(origin)})
          (${takeOver})(localStorage, ...${JSON.stringify(change)})`
      session.send('Page.addScriptToEvaluateOnNewDocument', { source }).catch(failed)
    }
    const changed = () => {
      this.pages.set(session, origin)
      this.saving ??= pause(SAVE_AFTER_MS, undefined, { ref: false }).then(() => this.save())
    }
    void closed.then(() => this.pages.delete(session))
    session.on('Page.loadEventFired', changed)
    session.on('DOMStorage.domStorageItemAdded', changed)
    session.on('DOMStorage.domStorageItemUpdated', changed)
    session.on('DOMStorage.domStorageItemRemoved', changed)
    session.on('DOMStorage.domStorageItemsCleared', changed)
    session.send('DOMStorage.enable').catch(failed)
  }

  /** Copies the storage as it is now. Without a page the last copy stays. */
  async save(): Promise<void> {
    this.saving = undefined
    const [page] = this.pages
    if (!page) return
    const [session, origin] = page
    const expression = `location.origin === ${JSON.stringify(origin)} ? JSON.stringify({ ...localStorage }) : ''`
    const items = await session
      .send('Runtime.evaluate', { expression }, LAST_SAVE_MS)
      .then(({ result }) => parseJson(String(result.value)) as Items | undefined)
      .catch(() => undefined) // the page has closed
    if (!items) return
    const { copy } = this
    let others = copy?.others
    if (copy && copy.origin !== origin) {
      const complete = items[TAKEN_OVER] === String(copy.takenAt) // false if the storage was full
      others = { ...others, [copy.origin]: complete ? copy.items : {} }
    }
    this.copy = { origin, items, takenAt: Date.now(), others }
    const fresh = `${this.file}.new`
    await writeFile(fresh, JSON.stringify(this.copy), { mode: 0o600 })
      .then(() => rename(fresh, this.file))
      .catch(() => {}) // the disk is full; the last copy stays
  }
}

interface Storage {
  getItem(name: string): string | null
  setItem(name: string, text: string): void
  removeItem(name: string): void
}

/**
 * Runs in the page, and takes each copy over only once: a reload or a further window must not undo later changes.
 * `known` is what this storage contained when another one took it over. Only that may disappear. Unsaved work that both
 * have is put beside the newer one, where `moveOlderPlaces` finds it.
 */
function takeOver(storage: Storage, mark: string, copyId: string, items: Items, known: Items): void {
  if (storage.getItem(mark) === copyId) return
  for (const [name, own] of Object.entries<unknown>({ ...storage })) {
    if (own === known[name] && !(name in items)) storage.removeItem(name)
  }
  for (const [name, text] of Object.entries(items)) {
    const own = storage.getItem(name)
    if (own !== null && own !== text && own !== known[name] && name.startsWith('pelmoria.kept.')) {
      let beside = `${name}-older`
      while (beside in items || storage.getItem(beside) !== null) beside += '-older'
      storage.setItem(beside, own)
    }
    storage.setItem(name, text)
  }
  storage.setItem(mark, copyId)
}
