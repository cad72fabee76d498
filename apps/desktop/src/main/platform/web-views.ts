import type { PageQuestion } from '@pelmoria/contract'
import type { Rect } from './rect'

export interface WebViewOptions {
  /** Names the cookies and storage. With "persist:" in front they outlast the application. */
  partition: string
  /** Whether a page gets what it asks for. */
  permit(page: PageHandle, request: PermissionRequest): Promise<boolean>
  /** A page began a download. Nothing of it reaches the person's folders before `saveAs`. */
  onDownload(download: Download): void
}

/** Pages of any site. They have no bridge, so they reach neither the engine nor the shell. */
export interface WebViews {
  /** Hidden and blank. It can be used at once: its operations wait until the page is there. */
  create(): WebView
}

export interface WebView {
  readonly page: PageHandle
  /** Known once it has a page. */
  readonly ownWindow: boolean
  /** In CSS pixels of the host's page; null hides it. Without embedded views, the page has a window of its own. */
  place(rect: Rect | null): void
  /** While hidden it goes on drawing, as pictures and keys need. */
  keepDrawn(on: boolean): void
  /** Brings the page's own window up, where it has one. */
  raise(): void
  /**
   * Gives an embedded page the keys once it is on screen, for a person who has just turned to it. What has them by then
   * keeps them.
   */
  focus(): void
  close(): void
}

/** The page of a view. The handle stays the same when the view is made anew after its host was reloaded. */
export interface PageHandle {
  readonly destroyed: boolean
  /** Empty for a blank page. After a failed load it is the address that failed. */
  url(): string
  title(): string
  loading(): boolean
  canGoBack(): boolean
  canGoForward(): boolean
  /** Resolves when the browser has made the page. That waits while it installs one of our apps, as on a first start. */
  ready(): Promise<void>
  /** Resolves when the load has ended, failed or led to a `question`. A slow server can put that off for ever. */
  load(url: string): Promise<void>
  back(): void
  forward(): void
  reload(): void
  /** Whether it may be closed. A page with unsaved words asks the person. */
  mayClose(): Promise<boolean>
  /**
   * The value of an expression in the top frame, awaited and copied as JSON. Fails when the script throws and when its
   * document goes. There is no time limit, and an open `question` holds every script up.
   */
  run<T = unknown>(code: string, options?: RunOptions): Promise<T>
  /** The frames below the top one, each before its own frames. */
  frames(): Promise<FrameHandle[]>
  /** A PNG of what is in the viewport; null when none comes within 2 s, as in a minimised window. */
  capture(options?: CaptureOptions): Promise<Buffer | null>
  /**
   * Presses and releases a key ("Enter", "Tab", "ArrowDown", "a"); only Enter carries its character. Waits while the
   * person types in our own page, unless the signal comes. Fails for an unknown name, and when the key might land
   * anywhere else.
   */
  key(name: string, options?: KeyOptions): Promise<void>
  /** What the page is asking now. */
  question(): PageQuestion | null
  answer(yes: boolean, text?: string): void
  /**
   * The window that the page is asking for in this "new-window", where the two stay in touch: a pop-up, as sign-ins and
   * payments use. It loads its address by itself. One that nobody takes never opens.
   */
  takePopup(): WebView | null
  /** Gives the remover. `url` is the address that the event concerns. */
  on(event: PageEvent, run: (url: string) => void): () => void
}

/** All of the top frame. "started" and "committed" are navigations to another document. */
export type PageEvent =
  | 'started'
  | 'committed'
  | 'within-document'
  | 'dom-ready'
  | 'loaded'
  /** Title, loading, history or question. */
  | 'changed'
  /** The page asked for a window, and gets none but by `takePopup`. The address is empty for a blank one. */
  | 'new-window'
  /** Closed, by us or by itself, or crashed. */
  | 'gone'

export interface RunOptions {
  /** A separate script world. The same name has the same globals, until the next document. */
  world?: string
  /** As if the person had acted in the page. */
  gesture?: boolean
}

export interface KeyOptions {
  /** The only origin whose documents may get the key, or null for a page without one. The page may go on while the key waits. */
  site?: string | null
  signal?: AbortSignal
}

export interface CaptureOptions {
  /** A part of the viewport, in the page's CSS pixels. */
  clip?: Rect
  /** A larger picture is scaled down to this many real pixels. */
  longestSide?: number
}

/** One document of a frame. */
export interface FrameHandle {
  /** "null" for a frame of no site. */
  readonly origin: string
  /** The frame has gone, or shows another document. */
  readonly detached: boolean
  run<T = unknown>(code: string, options?: Pick<RunOptions, 'world'>): Promise<T>
}

export interface PermissionRequest {
  /** The browser's name for it; "media" for microphone and camera. */
  kind: string
  /** Address of the frame that asks. */
  url: string
  mainFrame: boolean
  mediaTypes: ('audio' | 'video')[]
}

export interface Download {
  /** One of the application's own pages made the file. */
  own?: boolean
  /** Null when its page has gone, or is no site. */
  page: PageHandle | null
  /** Origin of the page or frame that began it, where that is known. */
  origin: string | null
  /** As the site suggests it: not safe as a path. */
  name: string
  /** Waits for the file and moves it to `path`. Fails when the download does, and never replaces a file. */
  saveAs(path: string): Promise<void>
  cancel(): void
}
