import { isMeetAddress } from '@pelmoria/contract'
import { bounded, TimedOut, toolText } from '@pelmoria/engine'
import type { FrameHandle, PageHandle } from '../../platform'
import type { BrowserHost } from '../browser-host'
import {
  aiCursorJs,
  type CursorKind,
  MOVED_ON,
  onSiteJs,
  refDigits,
  refSelector,
  VAULT_WORLD,
} from '../page-scripts'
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
    return this.page.site()
  }

  get titleAndUrl(): string {
    return `${this.page.title()} — ${this.page.url()}`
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

  async run<T>(code: string, page = this.page): Promise<T> {
    if (!page.url()) throw new Refused(page.loading() ? PAGE_COPY.slow : PAGE_COPY.blank)
    return this.runWithTimeLimit(page, () => page.run<T>(code, { world: VAULT_WORLD }))
  }

  /**
   * Whether the page holds a filled secret, as the script `code` tests it. If the script cannot run, assume that it
   * does.
   */
  async testForSecret(code: string, page = this.page): Promise<boolean> {
    const mayHoldSecret = this.filled.filledIn(this.sessionKey) && page.url() !== ''
    return mayHoldSecret && (await this.run(code, page).catch(() => true)) !== false
  }

  /**
   * Points at an element and runs the script that acts on it. Only in the page and on the site for which the call has
   * begun: while it waits, another page may become the AI's tab, and this one may go to another site.
   */
  async act(ref: string, kind: CursorKind, code: string, signal: AbortSignal): Promise<string> {
    const { page, origin } = this
    this.refuseIfOnMeet()
    await this.point(ref, kind, signal)
    const answer = await this.runAt(ref, onSiteJs(origin, code), page, origin)
    if (answer === MOVED_ON) throw new Refused(PAGE_COPY.movedOn)
    return answer
  }

  /** Runs an element's script in the frame that contains the element. */
  private async runAt(ref: string, code: string, page: PageHandle, origin: string | null): Promise<string> {
    const frame = this.frameOf(ref, page)
    if (!frame) return this.run(code, page)
    if (frame.detached) throw new Refused(PAGE_COPY.frameGone)
    if (!origin) throw new Refused(PAGE_COPY.blank)
    if (frame.origin !== origin) throw new Refused(PAGE_COPY.otherSite)
    return this.runWithTimeLimit(page, () =>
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
  frameOf(ref: string, page = this.page): FrameHandle | undefined {
    if (this.frameRefs?.contents !== page) return undefined
    const number = Number(refDigits(ref))
    return this.frameRefs.ranges.find(({ from, to }) => from <= number && number <= to)?.frame
  }

  setFrameRefs(contents: PageHandle, ranges: FrameRange[]): void {
    this.frameRefs = { contents, ranges }
  }
}
