import { fields } from '@pelmoria/contract'
import { FrameActs } from './frame-acts'
import { shelve } from './frame-shelf'
import { guardTyping } from './guard-typing'
import { keptPages } from './kept-pages'
import { RateLimit } from './rate-limit'
import { type SandboxPage, sandboxUrl } from './sandbox-url'

/**
 * Why the window no longer shows a page: it sends too many messages, or it does not answer because it hangs, has
 * crashed, or reloads itself again and again.
 */
export type Trouble = 'floods' | 'silent'

export interface PageHost {
  /** The accessible name. */
  name: string
  page: SandboxPage
  sandbox: string
  /** How many load events the page itself causes. A further one means that the frame has gone to another page. */
  loads: number
  /** Limits how often the page may start. It is kept when a reload replaces the frame. */
  starts: RateLimit
  /**
   * Identifies the page. If the person has worked in it, it keeps running after its box is removed, until another box
   * with the same `keptAs` shows it again.
   */
  keptAs?: string
  /** The person can work in the page. */
  isLive(): boolean
  onMessage(data: unknown): void
  /** Called when the frame has gone to another page. */
  onLeft(): void
  /** Called without a trouble once the page answers again. */
  onTrouble(trouble?: Trouble): void
}

/** The limit for messages. During a drag, a page sends a few for each animation frame. */
const MESSAGES_AT_ONCE = 1000
const MESSAGES_PER_MS = 0.3

/**
 * A very large message blocks the window while the browser copies it. A page whose message arrives right after such a
 * pause may have caused it. The third time within a minute, the page is stopped.
 */
const PAUSE_MS = 500
const PAUSES_AT_ONCE = 2
const PAUSES_PER_MS = 1 / 60_000
/** A page is suspected of having caused a pause if its message arrives within this time after it. */
const RIGHT_AFTER_MS = 20

const PING_MS = 4000
/**
 * After this many missed pings, an error message is shown. A page with large scripts may be busy for some seconds while
 * it opens.
 */
const MISSED_PINGS = 3
/** After this many missed pings the frame is removed, since an endless loop would keep a processor core busy. */
const MAX_MISSED_PINGS = 10

/**
 * A frame with a page that somebody else wrote. Pages in other frames cannot get a reference to it, and it is removed
 * if it harms the window.
 */
export class ForeignPage {
  readonly #frame = document.createElement('iframe')
  readonly #acts = new FrameActs()
  readonly #messageLimit = new RateLimit(MESSAGES_AT_ONCE, MESSAGES_PER_MS)
  readonly #pauseLimit = new RateLimit(PAUSES_AT_ONCE, PAUSES_PER_MS)
  #messageAt = 0
  /** Connects to our own script in the page (sandbox/host.ts). Foreign scripts cannot reach it. */
  #port: MessagePort | undefined
  #missed = 0

  private constructor(
    private box: HTMLElement,
    private host: PageHost,
  ) {
    Object.assign(this.#frame, {
      ariaLabel: host.name,
      referrerPolicy: 'no-referrer',
      // The window of a video's picture-in-picture would end the process of the main window.
      allow: "picture-in-picture 'none'",
    })
    this.#frame.sandbox.value = host.sandbox
    this.#frame.src = sandboxUrl(host.page)
    let loads = 0
    this.#frame.onload = () => ++loads > this.host.loads && this.#endAfterNavigation()
    pages.add(this)
    watching ??= startListening()
    this.#show(box, host)
  }

  /**
   * Shows the page that is still running under `keptAs`, or else a new one. A box can be used only once, since its
   * shadow root stays.
   */
  static open(box: HTMLElement, host: PageHost): ForeignPage {
    const { keptAs = '' } = host
    const page = keptPages.get(keptAs)
    if (!(page instanceof ForeignPage)) return new ForeignPage(box, host)
    keptPages.delete(keptAs)
    page.#show(box, host)
    return page
  }

  #show(box: HTMLElement, host: PageHost): void {
    this.box = box
    this.host = host
    // Frames in a shadow root are not in `top[0]`, `top[1]`, …, so other pages cannot find them. The slot shows an
    // error message.
    const root = box.attachShadow({ mode: 'closed', delegatesFocus: true })
    root.append(document.createElement('slot'))
    this.#frame.style.cssText = 'display: block; width: 100%; height: 100%; border: 0'
    if (this.#frame.isConnected) root.moveBefore(this.#frame, null)
    else root.append(this.#frame)
  }

  /**
   * Removes the page, unless the person has used it and `keptAs` is set: then it runs on hidden until the next `open`.
   * Call this while the box is still in the document.
   */
  close(): void {
    const { keptAs = '' } = this.host
    const isHanging = this.#missed >= MISSED_PINGS
    if (!keptAs || keptPages.has(keptAs) || !this.#acts.wasUsed || isHanging || !shelve(this.#frame)) {
      this.end()
      return
    }
    this.personLeft()
    const end = () => this.end()
    this.host = { ...this.host, isLive: () => false, onLeft: end, onTrouble: (kind) => kind && end() }
    keptPages.set(keptAs, this)
    const [oldest] = keptPages.values()
    if (oldest && keptPages.size > MAX_KEPT_PAGES) oldest.end()
  }

  end(): void {
    this.#frame.remove()
    this.#port?.close()
    pages.delete(this)
    const { keptAs = '' } = this.host
    if (keptPages.get(keptAs) === this) keptPages.delete(keptAs)
    if (pages.size > 0) return
    watching?.abort()
    watching = undefined
  }

  post(message: object): void {
    this.#frame.contentWindow?.postMessage(message, '*')
  }

  /**
   * Whether the person has just acted in the page, as its own script reports (sandbox/report-acts.ts). Each act counts
   * once.
   */
  consumeAct(): boolean {
    return this.#acts.consume()
  }

  /** Forgets the person's last click or key press in the page, since they have turned to something outside. */
  personLeft(): void {
    this.#acts.personLeft()
  }

  /** Whether the page has the focus, although the person has not entered it or cannot work in it. */
  get tookFocusUninvited(): boolean {
    if (document.activeElement !== this.box) return false
    return !this.host.isLive() || (REPORT_ACTS.has(this.host.page) && !this.#acts.entered)
  }

  isIn(frame: Window): boolean {
    return frame === this.#frame.contentWindow
  }

  /** Handles what the page, or a frame inside it, has sent to the window. */
  handleMessage(event: MessageEvent): void {
    this.#messageAt = performance.now()
    if (this.#stopIfFlooding() || !this.isIn(event.source as Window)) return
    // `data` is never read: that would unpack it, and a single message may hold millions of objects.
    const [port] = event.ports
    if (port) this.#connect(port)
  }

  /**
   * Called after the window was blocked until `end`. Stops a page whose messages came right after several such pauses.
   */
  recordPause(end: number): void {
    const after = this.#messageAt - end
    if (after >= 0 && after < RIGHT_AFTER_MS && this.#pauseLimit.isExceededBy(1)) this.#stop('floods')
  }

  #connect(port: MessagePort): void {
    if (this.host.starts.isExceededBy(1)) this.#stop('silent')
    // Only the first port is surely that of our own script. A later one comes from a page that has reloaded itself, or
    // from a foreign script, which could send anything over it.
    else if (this.#port) this.#endAfterNavigation()
    else {
      this.#port = port
      port.onmessage = ({ data }) => {
        const start = performance.now()
        const message: unknown = JSON.parse(data)
        // A long message counts as one more for each millisecond that parsing it takes.
        if (!this.#stopIfFlooding(1 + performance.now() - start)) this.#handleData(message)
      }
    }
  }

  /** Counts messages, and removes a page that sends too many. Returns whether it did. */
  #stopIfFlooding(messages = 1): boolean {
    const floods = pages.has(this) && this.#messageLimit.isExceededBy(messages)
    if (floods) this.#stop('floods')
    return floods
  }

  #stop(trouble: Trouble): void {
    this.#frame.remove()
    this.#port?.close()
    this.#port = undefined
    this.host.onTrouble(trouble)
  }

  /** Ends the page, since its frame has gone to another page. */
  #endAfterNavigation(): void {
    this.end()
    this.host.onLeft()
  }

  #handleData(data: unknown): void {
    const { source, type, key } = fields(data)
    if (data === null) {
      // The page has answered a ping. Without an argument, `onTrouble` reports that a silent page answers again.
      if (this.#missed >= MISSED_PINGS) this.host.onTrouble()
      this.#missed = 0
    } else if (source !== 'pelmoria-acts') this.host.onMessage(data)
    else {
      this.#acts.recordEvent(type, key)
      if (type === 'mousedown' || type === 'keyup') forEachPage((page) => page !== this && page.personLeft())
    }
  }

  ping(): void {
    if (!this.#port) return
    this.#missed++
    if (this.#missed === MISSED_PINGS) this.host.onTrouble('silent')
    if (this.#missed === MAX_MISSED_PINGS) this.#frame.remove()
    this.#port.postMessage(null)
  }
}

/** Pages whose own script reports what the person does in them (sandbox/report-acts.ts). */
const REPORT_ACTS = new Set<SandboxPage>(['ui-sandbox', 'mod-sandbox', 'app-sandbox'])

/** All foreign pages of this window. */
const pages = new Set<ForeignPage>()
let watching: AbortController | undefined

const MAX_KEPT_PAGES = 3

const forEachPage = (act: (page: ForeignPage) => void) => {
  for (const page of pages) act(page)
}

/** Listens once for all pages, since a window may show dozens. */
const startListening = () => {
  const watching = new AbortController()
  const { signal } = watching
  const capture = { capture: true, signal }
  const forward = (event: MessageEvent) => {
    // A website runs in a frame inside ours, so find the outermost frame. The source is null if the frame was removed.
    let frame = event.source as Window | null
    while (frame && frame.parent !== window && frame.parent !== frame) frame = frame.parent
    if (frame) [...pages].find((page) => page.isIn(frame))?.handleMessage(event)
  }
  addEventListener('message', forward, { signal })
  for (const type of ['pointerdown', 'keydown', 'compositionstart', 'focusin'])
    addEventListener(type, () => forEachPage((page) => page.personLeft()), capture)
  guardTyping(() => [...pages].some((page) => page.tookFocusUninvited), signal)
  const pings = setInterval(() => forEachPage((page) => page.ping()), PING_MS)
  const pauses = new PerformanceObserver((tasks) => {
    for (const { startTime, duration } of tasks.getEntries())
      if (duration > PAUSE_MS) forEachPage((page) => page.recordPause(startTime + duration))
  })
  pauses.observe({ type: 'longtask' })
  signal.addEventListener('abort', () => {
    clearInterval(pings)
    pauses.disconnect()
  })
  return watching
}
