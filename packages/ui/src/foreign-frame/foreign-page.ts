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
  /** For assistive technology. */
  name: string
  page: SandboxPage
  sandbox: string
  /** How many times the frame may load before another page counts as shown in it. */
  loads: number
  /** Counts the starts of the page. It outlasts the page's frame, since some pages get a new one when they reload. */
  starts: RateLimit
  /** If the person has worked in the page, it goes on running after its removal, until this place shows it again. */
  keptAs?: string
  /** The person can work in the page. */
  isLive(): boolean
  onMessage(data: unknown): void
  /** The frame shows another page than the one that was put into it. */
  onLeft(): void
  onTrouble(trouble?: Trouble): void
}

/** A page that is being dragged in sends a few messages for each picture that the screen draws. */
const MESSAGES_AT_ONCE = 1000
const MESSAGES_PER_MS = 0.3

/**
 * The browser copies a message before the window can refuse it, and a large one holds the window meanwhile. A page whose
 * message comes right after such a pause may have caused it; after the third within a minute it counts as the cause.
 */
const PAUSE_MS = 500
const PAUSES_AT_ONCE = 2
const PAUSES_PER_MS = 1 / 60_000
/** A page is suspected of having caused a pause if its message arrives within this time after it. */
const RIGHT_AFTER_MS = 20

const PING_MS = 4000
/**
 * After so many missed pings the person is told. A page full of large scripts may be busy for some seconds as it opens.
 */
const MISSED_PINGS = 3
/** After so many the frame is removed, since an endless loop would keep a processor core busy. */
const LAST_PING = 10

/** A page of somebody else, in a frame that no other page can find, and the watch over what it does to the window. */
export class ForeignPage {
  readonly #frame = document.createElement('iframe')
  readonly #acts = new FrameActs()
  readonly #messages = new RateLimit(MESSAGES_AT_ONCE, MESSAGES_PER_MS)
  readonly #pauses = new RateLimit(PAUSES_AT_ONCE, PAUSES_PER_MS)
  #messageAt = 0
  /** Leads to our own script in the page (sandbox/host.ts). Foreign scripts cannot reach it. */
  #port: MessagePort | undefined
  #missed = 0

  private constructor(
    private box: HTMLElement,
    private host: PageHost,
  ) {
    Object.assign(this.#frame, { ariaLabel: host.name, referrerPolicy: 'no-referrer' })
    this.#frame.sandbox.value = host.sandbox
    this.#frame.src = sandboxUrl(host.page)
    let loads = 0
    this.#frame.onload = () => ++loads > this.host.loads && this.#left()
    pages.add(this)
    watching ??= watch()
    this.#show(box, host)
  }

  /** Shows the page that was kept for this place, or else a new one. A box takes only one. */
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
    // Frames in the document are in `top[0]`, `top[1]`, … of each other. The slot shows what stands in for the page.
    const root = box.attachShadow({ mode: 'closed', delegatesFocus: true })
    root.append(document.createElement('slot'))
    this.#frame.style.cssText = 'display: block; width: 100%; height: 100%; border: 0'
    if (this.#frame.isConnected) root.moveBefore(this.#frame, null)
    else root.append(this.#frame)
  }

  /** Call it while the box is still in the document. */
  close(): void {
    const { keptAs = '' } = this.host
    if (
      !keptAs ||
      keptPages.has(keptAs) ||
      !this.#acts.any ||
      this.#missed >= MISSED_PINGS ||
      !shelve(this.#frame)
    ) {
      this.end()
      return
    }
    this.leave()
    const end = () => this.end()
    this.host = { ...this.host, isLive: () => false, onLeft: end, onTrouble: (kind) => kind && end() }
    keptPages.set(keptAs, this)
    const [oldest] = keptPages.values()
    if (oldest && keptPages.size > MOST_KEPT) oldest.end()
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

  /** Whether the person has just acted in the page, as its own script reports (sandbox/report-acts.ts). */
  consumeAct(): boolean {
    return this.#acts.consume()
  }

  /** The person has turned to something outside the page. */
  leave(): void {
    this.#acts.leave()
  }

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
    if (this.#floods() || !this.isIn(event.source as Window)) return
    // `data` is never read: that would unpack it, and a single message may hold millions of objects.
    const [port] = event.ports
    if (port) this.#connect(port)
  }

  /** The window has stood still until `end`. */
  suspect(end: number): void {
    const after = this.#messageAt - end
    if (after >= 0 && after < RIGHT_AFTER_MS && this.#pauses.isExceededBy(1)) this.#stop('floods')
  }

  #connect(port: MessagePort): void {
    if (this.host.starts.isExceededBy(1)) this.#stop('silent')
    // Only the first port is surely that of our own script. A later one comes from a page that has reloaded itself, or
    // from a foreign script, which could send anything over it.
    else if (this.#port) this.#left()
    else {
      this.#port = port
      port.onmessage = ({ data }) => {
        const start = performance.now()
        const message: unknown = JSON.parse(data)
        // A long message counts as many as it takes milliseconds.
        if (!this.#floods(1 + performance.now() - start)) this.#read(message)
      }
    }
  }

  /** Counts messages, and removes a page that sends too many. Returns whether it did. */
  #floods(messages = 1): boolean {
    const floods = pages.has(this) && this.#messages.isExceededBy(messages)
    if (floods) this.#stop('floods')
    return floods
  }

  #stop(trouble: Trouble): void {
    this.#frame.remove()
    this.#port?.close()
    this.#port = undefined
    this.host.onTrouble(trouble)
  }

  /** The frame shows another page than the one that was put into it. */
  #left(): void {
    this.end()
    this.host.onLeft()
  }

  #read(data: unknown): void {
    const { source, type, key } = fields(data)
    if (data === null) {
      if (this.#missed >= MISSED_PINGS) this.host.onTrouble()
      this.#missed = 0
    } else if (source !== 'pelmoria-acts') this.host.onMessage(data)
    else {
      this.#acts.record(type, key)
      if (type === 'mousedown' || type === 'keyup') each((page) => page !== this && page.leave())
    }
  }

  ping(): void {
    if (!this.#port) return
    this.#missed++
    if (this.#missed === MISSED_PINGS) this.host.onTrouble('silent')
    if (this.#missed === LAST_PING) this.#frame.remove()
    this.#port.postMessage(null)
  }
}

/** Pages whose own script reports what the person does in them (sandbox/report-acts.ts). */
const REPORT_ACTS = new Set<SandboxPage>(['ui-sandbox', 'mod-sandbox', 'app-sandbox'])

/** Those of this window. */
const pages = new Set<ForeignPage>()
let watching: AbortController | undefined

const MOST_KEPT = 3

const each = (act: (page: ForeignPage) => void) => {
  for (const page of pages) act(page)
}

/** Listens once for all pages, since a window may show dozens. */
const watch = () => {
  const watching = new AbortController()
  const { signal } = watching
  const capture = { capture: true, signal }
  const forward = (event: MessageEvent) => {
    // A site runs a frame deeper. What a removed frame has sent has no source any more.
    let frame = event.source as Window | null
    while (frame && frame.parent !== window && frame.parent !== frame) frame = frame.parent
    if (frame) [...pages].find((page) => page.isIn(frame))?.handleMessage(event)
  }
  addEventListener('message', forward, { signal })
  for (const type of ['pointerdown', 'keydown', 'compositionstart', 'focusin'])
    addEventListener(type, () => each((page) => page.leave()), capture)
  guardTyping(() => [...pages].some((page) => page.tookFocusUninvited), signal)
  const pings = setInterval(() => each((page) => page.ping()), PING_MS)
  const pauses = new PerformanceObserver((tasks) => {
    for (const { startTime, duration } of tasks.getEntries())
      if (duration > PAUSE_MS) each((page) => page.suspect(startTime + duration))
  })
  pauses.observe({ type: 'longtask' })
  signal.addEventListener('abort', () => {
    clearInterval(pings)
    pauses.disconnect()
  })
  return watching
}
