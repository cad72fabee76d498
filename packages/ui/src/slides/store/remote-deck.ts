import {
  type DeckOutline,
  type DesignFrame,
  type EngineClient,
  MAX_FRAME_NAMES,
  type OutlineSlide,
} from '@pelmoria/contract'
import { OwnSteps } from '../../design/frame'
import { Listeners } from '../../kit/page-store'
import { errText } from '../err-text'
import { Lru } from './lru'
import { readFrames } from './read-frames'

export const RETRY_MS = 3000
export const NO_DECK = '덱을 찾지 못했어요'

const PARALLEL = 2
const KEPT_PAGES = 24

interface KeptPage {
  frame: DesignFrame
  /**
   * `themeKey` and `file` (an inode number) are from the outline when the read started. If they differ from the current
   * one, the page is read again.
   */
  themeKey: string
  file?: number
}

type Timer = ReturnType<typeof setTimeout>

/**
 * A deck read piece by piece: its outline, and the pages of the slides that a screen holds. This PC reads its own
 * decks this way too, since a whole deck with its pictures takes seconds to cross the bridge.
 */
export class RemoteDeck {
  outline: DeckOutline | undefined
  /** "retry": the outline could not be read and will be asked for again. "gone": the deck no longer exists. */
  error: 'retry' | 'gone' | undefined
  /** Counts the changes. */
  version = 0
  readonly ownSteps = new OwnSteps()

  private items = new Map<string, OutlineSlide>()
  private shown = new Map<string, { from: DesignFrame | undefined; frame: DesignFrame }>()
  private readonly kept = new Lru<KeptPage>(KEPT_PAGES)
  private readonly holds = new Map<string, number>()
  private readonly queue = new Set<string>()
  private readonly reading = new Set<string>()
  private readonly waitUntil = new Map<string, number>()
  private readonly listeners = new Listeners()
  private outlineSeq = 0
  private running = 0
  private alive = true
  private readTimer: Timer | undefined
  private recheckTimer: Timer | undefined
  private outlineTimer: Timer | undefined

  constructor(
    readonly client: EngineClient,
    readonly sessionKey: string,
    readonly deck: string,
  ) {}

  readonly subscribe = this.listeners.subscribe

  readonly item = (name: string): OutlineSlide | undefined => this.items.get(name)

  /** Whether the cache has the slide in the version that the outline names. */
  readonly loaded = (name: string): boolean => this.isFresh(this.kept.peek(name))

  /** Loads these slides, and keeps them loaded until the returned function is called. */
  readonly hold = (names: readonly string[]): (() => void) => {
    for (const name of names) {
      this.holds.set(name, (this.holds.get(name) ?? 0) + 1)
      this.kept.get(name)
    }
    this.recheck()
    return () => {
      for (const name of names) {
        const count = (this.holds.get(name) ?? 0) - 1
        if (count > 0) this.holds.set(name, count)
        else this.holds.delete(name)
      }
    }
  }

  /** Every slide of the outline, with an empty `html` until it is loaded. An unchanged slide keeps its object. */
  frames(): DesignFrame[] {
    const { outline, deck } = this
    if (!outline) return []
    const { width, height } = outline
    const before = this.shown
    this.shown = new Map()
    return outline.slides.map(({ name, updatedAt, hidden, transition }) => {
      const from = this.loaded(name) ? this.kept.peek(name)?.frame : undefined
      const facts = { name, updatedAt, deck, width, height, hidden, transition }
      const last = before.get(name)
      const frame =
        last && last.from === from && hasFacts(last.frame, facts)
          ? last.frame
          : { html: '', comments: [], group: null, from: null, ...from, ...facts }
      this.shown.set(name, { from, frame })
      return frame
    })
  }

  /** Never fails: see `error`. The last outline stays while a later read fails. */
  async loadOutline(): Promise<void> {
    const { client, sessionKey, deck } = this
    try {
      const outline = await client.call('slides.outline', { sessionKey, deck })
      if (!this.alive) return
      this.setOutline(outline)
      this.outlineSeq++
      this.error = undefined
      this.waitUntil.clear()
      this.recheck()
    } catch (error) {
      if (!this.alive) return
      this.error = errText(error) === NO_DECK ? 'gone' : 'retry'
      if (this.error === 'retry') this.retryOutline()
    }
    this.notify()
  }

  /**
   * Stores the slide that a write has returned, unless a later version is known. `base` is the time of the version that
   * the write changed.
   */
  put(frame: DesignFrame, base?: number): void {
    const { outline } = this
    const item = this.item(frame.name)
    if (!this.alive || !outline || !item || item.updatedAt > frame.updatedAt) return
    const { name, updatedAt, hidden, transition, comments } = frame
    if (base !== undefined) this.ownSteps.add(frame, base)
    const written = { name, updatedAt, hidden, transition, comments: comments.length }
    this.setOutline({ ...outline, slides: outline.slides.map((slide) => (slide === item ? written : slide)) })
    this.cachePage({ frame, themeKey: outline.themeKey })
    this.notify()
  }

  close(): void {
    this.alive = false
    for (const timer of [this.readTimer, this.recheckTimer, this.outlineTimer]) clearTimeout(timer)
  }

  private setOutline(outline: DeckOutline) {
    this.outline = outline
    this.items = new Map(outline.slides.map((slide) => [slide.name, slide]))
  }

  private retryOutline() {
    this.outlineTimer ??= setTimeout(() => {
      this.outlineTimer = undefined
      this.loadOutline()
    }, RETRY_MS)
  }

  /**
   * False if the page must be read again. That includes a page newer than the outline says: it may belong to another
   * slide, which had this name before a renumbering.
   */
  private isFresh(page: KeptPage | undefined): boolean {
    if (!page) return false
    const item = this.item(page.frame.name)
    if (!item) return true
    const isSameFile = item.file === undefined || page.file === undefined || item.file === page.file
    return isSameFile && item.updatedAt === page.frame.updatedAt && page.themeKey === this.outline?.themeKey
  }

  /** Caches a page. Slides that a screen holds are never dropped for it. */
  private cachePage(page: KeptPage) {
    this.kept.set(page.frame.name, page, 1, (name) => this.holds.has(name))
  }

  /** Queues the held slides that are missing, and schedules the next check for those that have to wait. */
  private recheck() {
    if (!this.alive || !this.outline) return
    const now = Date.now()
    let earliest = Number.POSITIVE_INFINITY
    for (const name of this.holds.keys()) {
      if (!this.items.has(name) || this.loaded(name) || this.reading.has(name)) continue
      const due = this.waitUntil.get(name) ?? now
      if (due > now) earliest = Math.min(earliest, due)
      else this.queue.add(name)
    }
    // After the current task, so that the slides of all `hold` calls in one render are read together.
    if (this.queue.size) this.readTimer ??= setTimeout(() => this.readQueued())
    clearTimeout(this.recheckTimer)
    if (Number.isFinite(earliest)) this.recheckTimer = setTimeout(() => this.recheck(), earliest - now)
  }

  private readQueued() {
    this.readTimer = undefined
    for (const name of this.queue) if (!this.holds.has(name) || this.loaded(name)) this.queue.delete(name)
    while (this.queue.size && this.running < PARALLEL) this.read([...this.queue].slice(0, MAX_FRAME_NAMES))
  }

  private async read(names: string[]) {
    for (const name of names) {
      this.queue.delete(name)
      this.reading.add(name)
    }
    this.running++
    const { outlineSeq } = this
    const themeKey = this.outline?.themeKey ?? ''
    const { items } = this
    try {
      const { frames, rest } = await readFrames(this.client, this.sessionKey, this.deck, names)
      if (!this.alive) return
      // A write may have stored a newer page while this read was running.
      for (const frame of frames)
        if (!this.loaded(frame.name)) this.cachePage({ frame, themeKey, file: items.get(frame.name)?.file })
      // Slides that are still not loaded wait before the next attempt, except those in `rest`, which did not fit into
      // this answer.
      if (outlineSeq === this.outlineSeq)
        this.postpone(names.filter((name) => !rest.includes(name) && !this.loaded(name)))
      // A slide has changed since the outline was read.
      if (frames.some(({ name, updatedAt }) => updatedAt > (this.item(name)?.updatedAt ?? updatedAt)))
        this.loadOutline()
      this.notify()
    } catch (error) {
      if (!this.alive) return
      this.postpone(names)
      if (errText(error) === NO_DECK) {
        this.error = 'gone'
        this.notify()
      }
    } finally {
      for (const name of names) this.reading.delete(name)
      this.running--
      this.recheck()
    }
  }

  private postpone(names: string[]) {
    for (const name of names) this.waitUntil.set(name, Date.now() + RETRY_MS)
  }

  private notify() {
    this.version++
    this.listeners.notify()
  }
}

const hasFacts = (frame: DesignFrame, facts: Partial<DesignFrame>) =>
  Object.entries(facts).every(([key, value]) => frame[key as keyof DesignFrame] === value)
