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

interface StorageCopy {
  origin: string
  items: Record<string, string>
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
      const source = restoreScript(origin, copy.items)
      session.send('Page.addScriptToEvaluateOnNewDocument', { source }).catch(failed)
    }
    const changed = () => {
      if (this.copy) this.copy.origin = origin // A further window must not undo what this one changes from now on.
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
      .then(({ result }) => parseJson(String(result.value)) as StorageCopy['items'] | undefined)
      .catch(() => undefined) // the page has closed
    if (!items) return
    this.copy = { origin, items }
    const fresh = `${this.file}.new`
    await writeFile(fresh, JSON.stringify(this.copy), { mode: 0o600 })
      .then(() => rename(fresh, this.file))
      .catch(() => {}) // the disk is full; the last copy stays
  }
}

/** A script for new documents. It runs once for each window: a reload must not undo later changes. */
const restoreScript = (origin: string, items: StorageCopy['items']): string => `
  if (globalThis.top === globalThis && location.origin === ${JSON.stringify(origin)}
      && !sessionStorage.getItem('pelmoria.restored')) {
    sessionStorage.setItem('pelmoria.restored', 'yes')
    localStorage.clear()
    for (const [name, value] of Object.entries(${JSON.stringify(items)})) localStorage.setItem(name, value)
  }`
