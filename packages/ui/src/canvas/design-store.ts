import type {
  DesignEdit,
  DesignFrame,
  DesignMessage,
  EngineClient,
  FrameEditResult,
  FrameListing,
} from '@pelmoria/contract'
import { followAnswer } from '../client/follow-answer'
import { olderPc } from '../client/older-pc'
import { ElementWriter, OwnSteps } from '../design/frame'
import { PageStore } from '../kit'
import type { Say } from '../unsaved'
import { focusOf } from './canvas-focus'
import { CARD } from './layout/geometry'
import type { Heights } from './layout/layout-canvas'
import { CANVAS_COPY } from './texts'

interface Designs {
  /** Undefined until the first listing. */
  frames?: readonly DesignFrame[]
  cards?: readonly DesignFrame[]
  /** The number of frames that the listing leaves out. */
  omittedCount: number
  heights: Heights
  /** How often each frame's page had to be reloaded because it showed an edit that was not saved. */
  reloads: ReadonlyMap<string, number>
}

/** The minimum time between two layouts of the canvas while pages report new heights. */
const LAYOUT_MS = 100

const versionOf = ({ name, updatedAt }: DesignFrame) => `${name}\n${updatedAt}`

const moveToTop = (stack: Set<string>, name: string) => {
  stack.delete(name)
  stack.add(name)
}

/** One conversation's design frames and design-system cards, and the person's edits of the frames. */
export class DesignStore extends PageStore<Designs> {
  /** Names of frames that may have an edit to undo, the latest edit last. */
  private readonly editStack = new Set<string>()
  private readonly redoStack = new Set<string>()
  private readonly ownVersions = new Set<string>()
  private readonly ownSteps = new OwnSteps()
  readonly isOwnStep = this.ownSteps.isStep
  /** Heights that were reported since the last layout. */
  private readonly reported = new Map<string, number>()
  private layoutTimer: ReturnType<typeof setTimeout> | undefined
  private readonly writer: ElementWriter
  private reloadFrames = async () => {}
  /** The HTML of the last listing, by the engine's fingerprint of it (`marks`). The engine does not send it again. */
  private pages: ReadonlyMap<string, string> = new Map()

  constructor(
    private readonly client: EngineClient,
    private readonly sessionKey: string,
    private readonly toast: Say,
  ) {
    super({ omittedCount: 0, heights: new Map(), reloads: new Map() })
    this.writer = new ElementWriter({
      ownSteps: this.ownSteps,
      newest: ({ name }) => this.state.frames?.find((frame) => frame.name === name),
      save: (page, edits) => this.save(page, edits),
      nameOf: ({ name }) => name,
      say: toast,
      conflict: CANVAS_COPY.editConflict,
    })
  }

  /**
   * Subscribes both lists to changes; returns the unsubscribe function. Frames contain the design system's tokens, so
   * they are also reloaded when those change.
   */
  start(): () => void {
    const frames = this.watchList('design.list', 'frames', '', ['design', 'system'])
    const cards = this.watchList('designSystem.list', 'cards', CARD, ['system'])
    this.reloadFrames = frames.reload
    return () => {
      frames.stop()
      cards.stop()
    }
  }

  /**
   * Applies the height soon, together with others: each layout is expensive, and a page may report heights without end.
   */
  setHeight(key: string, height: number): void {
    this.reported.set(key, height)
    this.layoutTimer ??= setTimeout(() => {
      this.layoutTimer = undefined
      const { heights } = this.state
      const changed = [...this.reported].filter(([key, height]) => heights.get(key) !== height)
      this.reported.clear()
      if (changed.length > 0) this.set({ heights: new Map([...heights, ...changed]) })
    }, LAYOUT_MS)
  }

  /** Whether this version came from the person's own edit. */
  isOwn(frame: DesignFrame): boolean {
    return this.ownVersions.has(versionOf(frame))
  }

  /** Pass every message of the frames to this method. */
  handleMessage(message: DesignMessage): void {
    this.writer.handleMessage(message)
  }

  async edit(frame: DesignFrame, edits: DesignEdit[]): Promise<void> {
    await this.writer.write(frame, edits)
  }

  /** Saves the edits if the file still has this version, and shows the frame that the engine returns. */
  private async save({ name, updatedAt: base }: DesignFrame, edits: DesignEdit[]): Promise<FrameEditResult> {
    const file = { sessionKey: this.sessionKey, name, base }
    const single = edits.length === 1 ? edits[0] : undefined
    try {
      const answer = single
        ? await this.client.call('design.edit', { ...file, at: single.at, edit: single.edit })
        : await this.client.call('design.batch', { ...file, edits })
      const { frame, conflict } = answer
      if (frame && !conflict) this.ownSteps.add(frame, base)
      this.replaceFrame(frame, !conflict)
      if (!conflict) moveToTop(this.editStack, name)
      // The page still shows the refused edit, and no newer version will replace it.
      else if (!frame || frame.updatedAt <= base) this.reloadPage(name)
      return answer
    } catch (error) {
      this.reloadPage(name)
      throw !single && olderPc(error) ? new Error(CANVAS_COPY.editOldPc) : error
    }
  }

  async undo(): Promise<void> {
    await this.writer.waitForChanges()
    const name = this.lastOf(this.editStack)
    if (name === undefined) return this.toast(CANVAS_COPY.undoNone)
    try {
      const { frame, undone } = await this.client.call('design.undo', { sessionKey: this.sessionKey, name })
      this.replaceFrame(frame, undone)
      // The frame may have more steps to undo, so it also stays on the `editStack`.
      if (undone) moveToTop(this.redoStack, name)
      else this.editStack.delete(name)
      this.toast(undone ? CANVAS_COPY.undone : CANVAS_COPY.undoNone)
    } catch (error) {
      this.toast((error as Error).message)
    }
  }

  async redo(): Promise<void> {
    await this.writer.waitForChanges()
    const name = this.lastOf(this.redoStack)
    if (name === undefined) return this.toast(CANVAS_COPY.redoNone)
    try {
      const { frame, redone } = await this.client.call('design.redo', { sessionKey: this.sessionKey, name })
      this.replaceFrame(frame, redone)
      if (redone) moveToTop(this.editStack, name)
      else this.redoStack.delete(name)
      this.toast(redone ? CANVAS_COPY.redone : CANVAS_COPY.redoNone)
    } catch (error) {
      this.toast(olderPc(error) ? CANVAS_COPY.editOldPc : (error as Error).message)
    }
  }

  /** Moves a deck of frames to the slides. Resolves to its folder there. */
  async importDeck(deck: string): Promise<string | undefined> {
    try {
      const answer = await this.client.call('slides.import', { sessionKey: this.sessionKey, deck })
      if (answer.conflict || !answer.deck) throw new Error(CANVAS_COPY.importConflict)
      this.toast(CANVAS_COPY.imported(deck))
      this.reloadFrames()
      return answer.deck
    } catch (error) {
      this.toast((error as Error).message)
      return undefined
    }
  }

  /** The frame on top of the stack, ignoring those that an import has removed. */
  private lastOf(stack: ReadonlySet<string>): string | undefined {
    const { frames } = this.state
    return [...stack].findLast((name) => !frames || frames.some((frame) => frame.name === name))
  }

  private watchList(
    method: 'design.list' | 'designSystem.list',
    list: 'frames' | 'cards',
    keyPrefix: string,
    changedBy: readonly (string | undefined)[],
  ) {
    const { client, sessionKey } = this
    return followAnswer(
      client,
      {
        ask: () => (method === 'design.list' ? this.listFrames() : client.call(method, { sessionKey })),
        changes: (event) => changedBy.includes(focusOf(event, sessionKey, true)),
      },
      ({ answer, problem }) => {
        const frames = answer && problem === undefined ? answer.frames : []
        const heights = new Map(this.state.heights)
        for (const { name, height } of frames) if (height !== null) heights.set(keyPrefix + name, height)
        this.set({ [list]: frames, heights, ...(list === 'frames' && { omittedCount: answer?.left ?? 0 }) })
      },
    )
  }

  /**
   * Each change of a file reloads the whole list, but the engine sends only the HTML whose fingerprint (`marks`) is not
   * known here.
   */
  private async listFrames(): Promise<FrameListing> {
    const { client, sessionKey, pages: knownPages } = this
    const answer = await client.call('design.list', {
      sessionKey,
      ...(knownPages.size > 0 && { have: [...knownPages.keys()] }),
    })
    const { marks = [] } = answer
    const frames = answer.frames.map((frame, at) => ({
      ...frame,
      html: frame.html || (knownPages.get(marks[at] ?? '') ?? ''),
    }))
    this.pages = new Map(frames.flatMap(({ html }, at) => (marks[at] ? [[marks[at], html] as const] : [])))
    return { ...answer, frames }
  }

  private replaceFrame(frame: DesignFrame | null, own: boolean): void {
    if (!frame) return
    if (own) this.ownVersions.add(versionOf(frame))
    const older = (shown: DesignFrame) => shown.name === frame.name && shown.updatedAt <= frame.updatedAt
    this.set({ frames: this.state.frames?.map((shown) => (older(shown) ? frame : shown)) })
  }

  private reloadPage(name: string): void {
    const { reloads } = this.state
    this.set({ reloads: new Map(reloads).set(name, (reloads.get(name) ?? 0) + 1) })
    this.reloadFrames()
  }
}
