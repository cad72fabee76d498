import type { PageQuestion } from '@pelmoria/contract'
import type { Rect } from './rect'

export interface WebViewOptions {
  /** The name of the storage for cookies and site data. With the prefix "persist:" it survives a restart. */
  partition: string
  /** Decides whether a page gets a permission. */
  permit(page: PageHandle, request: PermissionRequest): Promise<boolean>
  /** Called when a page starts a download. No file reaches the person's folders before `saveAs`. */
  onDownload(download: Download): void
}

/** Views for pages of any site. These have no bridge, so they can reach neither the engine nor the shell. */
export interface WebViews {
  /** Creates a hidden, blank view. It can be used right away: its operations wait until the page exists. */
  create(): WebView
}

export interface WebView {
  readonly page: PageHandle
  /** Whether the page has a window of its own. False until the page exists. */
  readonly ownWindow: boolean
  /**
   * The position in CSS pixels of the host's page; null hides the view. If the page has a window of its own, that does
   * not move.
   */
  place(rect: Rect | null): void
  /** Keeps drawing the hidden page, which screenshots and key presses need. */
  keepDrawn(on: boolean): void
  /** Brings the page's own window to the front, if it has one. */
  raise(): void
  /**
   * Gives an embedded page the keyboard focus as soon as it is visible, for a person who has just switched to it. An
   * element that has the focus by then keeps it.
   */
  focus(): void
  close(): void
}

/** The page of a view. The handle stays valid when the page is created again after the host was reloaded. */
export interface PageHandle {
  readonly destroyed: boolean
  /** Empty for a blank page. After a failed load, the address that failed. */
  url(): string
  /** The address's origin, or null. A pop-up that has no address belongs to the site that has written it. */
  site(): string | null
  title(): string
  loading(): boolean
  canGoBack(): boolean
  canGoForward(): boolean
  /**
   * Resolves when the page exists. That takes longer on the first start, since the browser must install our app first.
   */
  ready(): Promise<void>
  /** Resolves when the load has ended, failed or opened a `question`. With a slow server that may never happen. */
  load(url: string): Promise<void>
  back(): void
  forward(): void
  reload(): void
  /** Whether the page may be closed. A page with unsaved text asks the person. */
  mayClose(): Promise<boolean>
  /**
   * Evaluates an expression in the top frame, awaits it and copies the value as JSON. Rejects when the script throws or
   * its document goes away. There is no time limit, and an open dialog of the page blocks every script.
   */
  run<T = unknown>(code: string, options?: RunOptions): Promise<T>
  /** All frames except the top one; each is listed before its own frames. */
  frames(): Promise<FrameHandle[]>
  /** A PNG of the visible part; null if that is not drawn in time, for example in a minimised window. */
  capture(options?: CaptureOptions): Promise<Buffer | null>
  /**
   * Presses and releases a key ("Enter", "Tab", "ArrowDown", "a"). Only Enter also sends its character. Waits some
   * seconds for the person to stop typing. Rejects if they go on, if `signal` has aborted by then, for an unknown key,
   * and when the key press might reach another page.
   */
  key(name: string, options?: KeyOptions): Promise<void>
  /** The dialog that the page shows now. */
  question(): PageQuestion | null
  answer(yes: boolean, text?: string): void
  /**
   * To be called during a "new-window" event: returns the new window as a view. Its opener can still reach it, as
   * pop-ups for sign-ins and payments need. It loads its address by itself. Without this call the window never opens.
   */
  takePopup(): WebView | null
  /** Returns the unsubscribe function. `url` is the address that the event is about. */
  on(event: PageEvent, run: (url: string) => void): () => void
}

/** Events of the top frame. "started" and "committed" belong to navigations to another document. */
export type PageEvent =
  | 'started'
  | 'committed'
  | 'within-document'
  | 'dom-ready'
  | 'loaded'
  /** The title, loading state, history or open dialog (`question`) has changed. */
  | 'changed'
  /**
   * The page wants to open a window, which opens only through `takePopup`. The address of a blank window is empty or
   * "about:blank".
   */
  | 'new-window'
  /** The page was closed, by us or by itself, or has crashed. */
  | 'gone'

export interface RunOptions {
  /** The name of an isolated script context. Scripts with the same name share their globals until the next document. */
  world?: string
  /** Runs the script as if the person had just clicked in the page. */
  gesture?: boolean
}

export interface KeyOptions {
  /**
   * The key is sent only if a document of this origin has the focus; null stands for a page without an origin. The page
   * may change while the key press waits.
   */
  site?: string | null
  signal?: AbortSignal
}

export interface CaptureOptions {
  /** The part of the visible page to capture, in its CSS pixels. */
  clip?: Rect
  /** A larger picture is scaled down to this many physical pixels. */
  longestSide?: number
}

/** One document of a frame. */
export interface FrameHandle {
  /** "null" for a frame without an origin. */
  readonly origin: string
  /** True when the frame was removed or shows another document. */
  readonly detached: boolean
  run<T = unknown>(code: string, options?: Pick<RunOptions, 'world'>): Promise<T>
}

export interface PermissionRequest {
  /** The browser's name for the permission; "media" for microphone and camera. */
  kind: string
  /** The address of the frame that asks. */
  url: string
  mainFrame: boolean
  mediaTypes: ('audio' | 'video')[]
}

export interface Download {
  /** True if one of the application's own pages created the file. */
  own?: boolean
  /** Null if the page is gone, or is not in a view. */
  page: PageHandle | null
  /** The origin of the page or frame that started the download, if known. */
  origin: string | null
  /** The name that the site suggests. It is not safe to use in a path. */
  name: string
  /** Waits for the file and moves it to `path`. Rejects if the download fails, and never replaces a file. */
  saveAs(path: string): Promise<void>
  cancel(): void
}
