import {
  type DesignFrame,
  type FrameEditResult,
  MAX_FRAME_NAMES,
  type OutlineSlide,
} from '@pelmoria/contract'
import { Lru, type RemoteDeck, readAllFrames } from '../store'

const KEPT_OUTLINES = 32
/**
 * The limit for all remembered pages together. In characters, since the pictures that a page contains make its size
 * vary greatly.
 */
const MAX_PAGES_LENGTH = 32 * 1024 * 1024

type Version = Pick<OutlineSlide, 'name' | 'updatedAt' | 'file'>

const includesVersion = (slides: readonly Version[], { name, updatedAt, file }: Version) =>
  slides.some((slide) => {
    const isSameFile = file === undefined || slide.file === undefined || file === slide.file
    return isSameFile && slide.name === name && slide.updatedAt === updatedAt
  })

const versionOf = ({ name, updatedAt }: Version) => `${name}\n${updatedAt}`

const trails = new WeakMap<RemoteDeck, RenameTrail>()

/**
 * Finds a slide again after the AI or another screen has renumbered the deck. A slide has no id, so it is recognised by
 * its text, but only among files that have changed since: an older file with the same text is a copy.
 */
export class RenameTrail {
  private outlines: (readonly Version[])[] = []
  /** The identity of each page seen lately, by its HTML. */
  private readonly slidesByHtml = new Lru<string>(MAX_PAGES_LENGTH)
  /** For each page name, the identity of the slide that had it last. */
  private readonly slidesByName = new Map<string, string>()
  /** The new name of each page that was renamed before a write. The key is `versionOf` the page under its old name. */
  private readonly newNames = new Map<string, string>()

  /** The store's trail. It records from the first call on. */
  static of(store: RemoteDeck): RenameTrail {
    const trail = trails.get(store) ?? new RenameTrail(store)
    trails.set(store, trail)
    return trail
  }

  private constructor(private readonly store: RemoteDeck) {
    this.record()
    store.subscribe(() => this.record())
  }

  /** An id for the slide, which survives edits and renames. Another slide that takes over its name has another id. */
  slideOf({ name, html }: DesignFrame): string {
    return this.slidesByHtml.peek(html) ?? this.slidesByName.get(name) ?? name
  }

  /** Whether `to` is another slide, which has taken the name of `from`. */
  readonly isOther = (from: DesignFrame, to: DesignFrame): boolean =>
    from.name === to.name && this.slideOf(from) !== this.slideOf(to)

  /** The page's new name if `writeAlsoRenamed` has found it renamed, else its own name. */
  nameOf(page: DesignFrame): string {
    return this.newNames.get(versionOf(page)) ?? page.name
  }

  /** The names that the page may have now, if it was renamed. */
  candidates(page: Version): string[] {
    const now = this.store.outline?.slides ?? []
    const then = this.outlines.findLast((slides) => includesVersion(slides, page))
    if (!then || includesVersion(now, page)) return []
    return now
      .filter((slide) => slide.name !== page.name && !includesVersion(then, slide))
      .map(({ name }) => name)
  }

  /** Finds the page under its new name. Undefined if it was not renamed. */
  async find(page: DesignFrame): Promise<DesignFrame | undefined> {
    const { client, sessionKey, deck } = this.store
    const others = this.candidates(page)
    if (others.length === 0) return undefined
    const names = [page.name, ...others]
    while (names.length > 0) {
      const frames = await readAllFrames(client, sessionKey, deck, names.splice(0, MAX_FRAME_NAMES))
      const found = frames.find(({ html }) => html === page.html)
      if (found) return found.name === page.name ? undefined : found
    }
    return undefined
  }

  /**
   * Writes to the page. If it was renamed meanwhile, writes again under its new name, which is looked up in the
   * outline. So `write` must load the outline again after a conflict. If another slide has taken the page's name, the
   * returned conflict leaves out that slide.
   */
  async writeAlsoRenamed(
    page: DesignFrame,
    write: (to: DesignFrame) => Promise<FrameEditResult>,
  ): Promise<FrameEditResult> {
    const slide = this.slideOf(page)
    const first = write(page)
    const missed = await first.then(
      ({ conflict }) => conflict,
      // If no file has the page's name any more, the call fails instead of reporting a conflict.
      () => this.store.loadOutline().then(() => !this.store.item(page.name)),
    )
    const renamed = missed && (await this.find(page))
    if (renamed) {
      this.newNames.set(versionOf(page), renamed.name)
      this.store.ownSteps.add(renamed, page.updatedAt)
      return write(renamed)
    }
    const answer = await first
    const isOther = answer.conflict && answer.frame && this.slideOf(answer.frame) !== slide
    return isOther ? { ...answer, frame: null } : answer
  }

  /** Stores the deck's outline if it has changed, and the identity of each loaded page. */
  private record() {
    const slides = this.store.outline?.slides
    const last = this.outlines.at(-1)
    if (slides && (last?.length !== slides.length || !slides.every((slide) => includesVersion(last, slide))))
      this.outlines = [...this.outlines, slides].slice(-KEPT_OUTLINES)
    for (const page of this.store.frames()) {
      if (!page.html) continue
      const slide = this.slideOf(page)
      this.slidesByName.set(page.name, slide)
      this.slidesByHtml.set(page.html, slide, page.html.length)
    }
  }
}
