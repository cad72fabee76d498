import { isMeetAddress, originOf } from '@pelmoria/contract'
import { bounded, TimedOut, toolText } from '@pelmoria/engine'
import type { FrameHandle, PageHandle } from '../../platform'
import type { BrowserHost } from '../browser-host'
import { aiCursorJs, type CursorKind, refDigits, refSelector, VAULT_WORLD } from '../page-scripts'
import { cutText } from '../page-scripts/key-words'
import { PageKeys } from '../page-scripts/page-keys'
import type { FilledSecrets } from './filled-secrets'
import { FILL_COPY, MEET_REFUSED, PAGE_COPY } from './texts'

export const SCRIPT_MS = 15_000
const AI_IDLE_MS = 8000
const CURSOR_MS = 500
const QUESTION_MAX = 300

/** Thrown to end a tool call. The agent gets the message as an error result. */
export class Refused extends Error {}

/** The numbers of the element refs that one frame got in a snapshot. */
export interface FrameRange {
  from: number
  to: number
  frame: FrameHandle
}

/**
 * The AI's tab in one conversation, with the steps that the tools share and the state that survives a call. All tool
 * servers of the conversation share it.
 */
export class AiTab {
  readonly keys = new PageKeys()
  private frameRefs: { contents: PageHandle; ranges: FrameRange[] } | undefined
  private idleTimer: NodeJS.Timeout | undefined

  constructor(
    readonly host: BrowserHost,
    readonly sessionKey: string,
    readonly filled: FilledSecrets,
  ) {}

  /** Read again at each step, since the AI's tab may change while a call waits. */
  get page(): PageHandle {
    return this.host.aiContents(this.sessionKey)
  }

  get origin(): string | null {
    return originOf(this.page.url())
  }

  get titleAndUrl(): string {
    return `${this.page.title()} — ${this.page.url()}`
  }

  /** Whether the page may hold something that the vault filled. */
  get mayHoldSecret(): boolean {
    return this.filled.filledIn(this.sessionKey) && this.page.url() !== ''
  }

  /** Marks the AI as active until some seconds after its last call. */
  markBusy(): void {
    this.host.setAi(this.sessionKey, true)
    clearTimeout(this.idleTimer)
    this.idleTimer = setTimeout(() => this.host.setAi(this.sessionKey, false), AI_IDLE_MS).unref()
  }

  refuseIfOnMeet(): void {
    if (isMeetAddress(this.page.url())) throw new Refused(MEET_REFUSED)
  }

  holdsFilledSecret(text: string): boolean {
    return this.filled.holdsFilledSecret(this.sessionKey, text)
  }

  /**
   * Waits until the person has answered the page's dialog; throws when that takes too long. A script that is sent
   * meanwhile would run after the answer, even if the person declined.
   */
  async untilDialogAnswered(page = this.page): Promise<void> {
    if (!page.question()) return
    let stop = () => {}
    const answered = new Promise<void>((resolve) => {
      stop = page.on('changed', () => page.question() || resolve())
    })
    await bounded(answered, { ms: SCRIPT_MS })
      .catch(() => this.refuseWhileAsking(page))
      .finally(stop)
  }

  /** Throws if the page shows a dialog. The agent is told its text. */
  private refuseWhileAsking(page: PageHandle): void {
    const question = page.question()
    if (!question) return
    const { kind, message } = question
    const words = this.holdsFilledSecret(message) ? '' : cutText(this.keys.hide(message, null), QUESTION_MAX)
    throw new Refused(PAGE_COPY.asks(kind, words))
  }

  /** Wraps a text as a tool's result, with its keys hidden. Throws if the text contains a filled secret. */
  say(text: string) {
    if (this.holdsFilledSecret(text)) throw new Refused(FILL_COPY.shown)
    return toolText(this.keys.hide(text, null))
  }

  async run<T>(code: string): Promise<T> {
    const { page } = this
    if (!page.url()) throw new Refused(page.loading() ? PAGE_COPY.slow : PAGE_COPY.blank)
    return this.runWithTimeLimit(page, () => page.run<T>(code, { world: VAULT_WORLD }))
  }

  /**
   * Whether the page holds a filled secret, as the script `code` tests it. If the script cannot run, assume that it
   * does.
   */
  async testForSecret(code: string): Promise<boolean> {
    return this.mayHoldSecret && (await this.run(code).catch(() => true)) !== false
  }

  /** Runs an element's script in the frame that contains the element. */
  async runAt(ref: string, code: string): Promise<string> {
    const frame = this.frameOf(ref)
    if (!frame) return this.run(code)
    if (frame.detached) throw new Refused(PAGE_COPY.frameGone)
    if (!this.origin) throw new Refused(PAGE_COPY.blank)
    if (frame.origin !== this.origin) throw new Refused(PAGE_COPY.otherSite)
    return this.runWithTimeLimit(this.page, () =>
      frame
        .run<string>(code, { world: VAULT_WORLD })
        .catch(() => Promise.reject(new Refused(PAGE_COPY.frameGone))),
    )
  }

  private async runWithTimeLimit<T>(page: PageHandle, run: () => Promise<T>): Promise<T> {
    await this.untilDialogAnswered(page)
    return bounded(run(), { ms: SCRIPT_MS }).catch((error: unknown) => {
      this.refuseWhileAsking(page)
      throw error instanceof TimedOut ? new Refused(PAGE_COPY.slow) : error
    })
  }

  /** Runs a script whose failure does not matter. */
  async attempt(code: string, ms: number): Promise<void> {
    await bounded(this.page.run(code, { world: VAULT_WORLD }), { ms }).catch(() => {})
  }

  /**
   * Shows the person which element the AI is about to use, unless it is in a frame. Throws if they have stopped the
   * agent meanwhile, or if the page is now a meeting.
   */
  async point(ref: string, kind: CursorKind, signal: AbortSignal): Promise<void> {
    const { page } = this
    if (page.url() && this.host.shown(this.sessionKey, page) && !this.frameOf(ref)) {
      await this.attempt(aiCursorJs(refSelector(ref), kind), CURSOR_MS)
    }
    signal.throwIfAborted()
    this.refuseIfOnMeet()
  }

  /** Undefined for a ref of the top page. */
  frameOf(ref: string): FrameHandle | undefined {
    if (this.frameRefs?.contents !== this.page) return undefined
    const number = Number(refDigits(ref))
    return this.frameRefs.ranges.find(({ from, to }) => from <= number && number <= to)?.frame
  }

  setFrameRefs(contents: PageHandle, ranges: FrameRange[]): void {
    this.frameRefs = { contents, ranges }
  }
}
