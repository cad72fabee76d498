import type { Sealer } from '@pelmoria/engine'
import type { OffscreenOptions, OffscreenPage } from './offscreen'
import type { Rect } from './rect'
import type { CaptureOptions, WebViewOptions, WebViews } from './web-views'

/** Everything the shell knows about the browser program and the operating system. */
export interface DesktopPlatform {
  /**
   * How windows are made: as an installed app of the browser or, where that fails, as its ordinary app windows, which
   * always have a frame. Settled once the first window has opened.
   */
  readonly mode: 'isolated' | 'plain'
  /** Whether a `floating` window is frameless, stays above the others and shows without taking the focus. */
  readonly canFloat: boolean
  readonly paths: { data: string; downloads: string; home: string; temp: string; resources: string }
  readonly packaged: boolean
  readonly version: string

  /** Serves the pages and brings the browser up. Needs nothing but the instance lock: start the engine meanwhile. */
  start(options: { headless: boolean }): Promise<void>
  /** Resolves when `start` has begun the browser's process. It comes up by itself from then on. */
  readonly spawned: Promise<void>
  /**
   * Runs the `onBeforeQuit` work, closes the windows, runs the `onWillQuit` work and ends the process with
   * `process.exitCode`. A signal, or "quit" in the browser's own menu, begins the same sequence.
   */
  quit(): Promise<void>
  onBeforeQuit(run: () => void | Promise<void>): void
  onWillQuit(run: () => void): void
  /** Starts `exe` once this process has gone. */
  relaunchAfterExit(exe: string, args?: string[]): void
  /** False: another process holds the lock, and it has been handed `me`. Then stop at once, touching nothing. */
  takeInstanceLock(me: unknown, onSecond: (data: unknown) => void): Promise<boolean>

  /**
   * Resolves before the first script of the page runs, so that a caller who notes the window at once
   * recognises its first message. Links and new windows to web addresses open in the person's browser.
   */
  openWindow(options: WindowOptions): Promise<AppWindow>
  focusedWindow(): AppWindow | null
  /** Hears of every window that `openWindow` makes from now on. */
  onWindow(run: (window: AppWindow) => void): void
  /** Hears when a page, the browser or one of its helpers ends without having been asked to. */
  onProcessGone(run: (process: ProcessGone) => void): void
  /** This process, every process of the browser, and the system's programs that show a dialog of ours right now. */
  processIds(): Promise<Set<number>>

  /** At least one, and one of them is the primary. */
  displays(): Promise<Display[]>
  /** The display that holds most of the rectangle, else the nearest one. */
  displayMatching(rect: Rect): Promise<Display>
  /** The primary one where the pointer is unknown. */
  displayAtPointer(): Promise<Display>
  /** On Windows and macOS these come only while there is a tray icon. */
  power: { onSuspend(run: () => void): void; onResume(run: () => void): void }

  /** Answers the page's `request` on this channel; a thrown error fails the request with the same message. */
  handle(channel: string, run: (sender: Sender, ...args: unknown[]) => unknown): void
  /** Hears the page's `message` on this channel; a failure of `run` is logged. */
  on(channel: string, run: (sender: Sender, ...args: unknown[]) => unknown): void

  /** Pages of any site, laid over the page of the window that `host` gives at the time. Call it once. */
  webViews(host: () => AppWindow | null, options: WebViewOptions): WebViews
  offscreen(options: OffscreenOptions): Promise<OffscreenPage>

  tray(options: TrayOptions): Tray
  notify(options: NoticeOptions): { close(): void }
  /** Needs a window, which may be hidden. */
  clipboard: { write(text: string): Promise<void>; read(): Promise<string>; clear(): Promise<void> }
  /** False when the system refuses the microphone. Only macOS asks, in the browser's name; that needs a window. */
  requestMicrophoneAccess(): Promise<boolean>
  /** The system's keychain. Without one nothing is sealed: there is no key in a file. */
  sealer: Sealer
  /**
   * The number of the chosen button. Works before `start` and after it failed: then the question is written to
   * the console too, shown as a message where the system can, and counts as cancelled.
   */
  ask(options: QuestionOptions): Promise<number>
  /** Null when the person cancels; undefined where the desktop has no folder chooser. */
  pickFolder(options: { start: string; parent?: AppWindow }): Promise<string | null | undefined>
  /** The chosen path. Null when the person cancels; undefined where the desktop has no such dialog. */
  saveFile(options: SaveOptions & { parent?: AppWindow | null }): Promise<string | null | undefined>
  openExternal(url: string): Promise<void>
  openPath(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
}

export type { Rect }

/** The top left corner of a window's page on the screen, and the page's zoom factor. */
export interface ContentOrigin {
  x: number
  y: number
  zoom: number
}

export interface Display {
  id: number
  bounds: Rect
  /** Without task bars and docks. */
  workArea: Rect
  /** Real pixels for each device-independent one. */
  scale: number
  primary: boolean
}

export interface ProcessGone {
  /** "page" for the process of a page. */
  name: string
  reason: string
  /** Null where the browser does not tell it. */
  exitCode: number | null
}

export interface WindowOptions {
  /** A file of the folder of pages, "index.html" for example. */
  page: string
  /** Until the page has one of its own. The browser writes the application's name before it. */
  title: string
  /** Without a place, the window opens in the middle of the primary display. */
  x?: number
  y?: number
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  /** Fills the display that holds its place. */
  fullscreen?: boolean
  /**
   * Frameless, above all other windows, on every workspace and not in the task bar; hidden until `showInactive`.
   * The browser cannot open a window unseen: it has the focus for a moment, so open it ahead of need, while the person
   * works in ours. Its page is opaque, and the browser draws small buttons over the right 110 px of its top 30 px.
   */
  floating?: boolean
  /** Hidden until `show`. It has the focus for a moment too. */
  hidden?: boolean
  /** The ground that is seen until the page paints. */
  background: string
}

export interface AppWindow {
  readonly id: string
  /** The one that it was opened with, or the one that its page has chosen since. */
  readonly title: string
  readonly visible: boolean
  readonly minimized: boolean
  readonly focused: boolean
  readonly destroyed: boolean
  /** When the person last came to it, pressed a key or a button in it, or scrolled, within a minute. 0 for never. */
  readonly usedAt: number
  /** Resolves once its page has loaded, or has gone before that. */
  readonly loaded: Promise<void>
  show(): Promise<void>
  /** Shows it and leaves the focus where it is. */
  showInactive(): Promise<void>
  /** Takes the window off the screen; its page lives on. Where the system cannot do that, it is minimised. */
  hide(): Promise<void>
  minimize(): Promise<void>
  restore(): Promise<void>
  focus(): Promise<void>
  /** Closes like the person's close button: `onClose` decides. */
  close(): Promise<void>
  /** Closes without a question. */
  destroy(): Promise<void>
  /** The last known ones, also after closing. */
  bounds(): Rect
  /** Null while it has no page. */
  contentOrigin(): Promise<ContentOrigin | null>
  /** Also while it is hidden. */
  setBounds(bounds: Partial<Rect>): Promise<void>
  setFullscreen(on: boolean): Promise<void>
  setMuted(on: boolean): Promise<void>
  /** A PNG of its page; null when none comes within 2 s. */
  capture(options?: CaptureOptions): Promise<Buffer | null>
  onClose(decide: () => CloseAnswer): void
  /** Pushes to the page's `on` listeners; waits until the page has loaded. */
  send(channel: string, ...args: unknown[]): void
  /**
   * Gives the remover. "reloaded" is a new document in the window, not a move within the page. "unresponsive" comes
   * 5 to 10 s after the page stopped answering.
   */
  on(event: WindowEvent, run: () => void): () => void
}

export type WindowEvent =
  'focus' | 'blur' | 'hide' | 'closed' | 'reloaded' | 'crashed' | 'unresponsive' | 'responsive'
export type CloseAnswer = 'close' | 'hide' | 'minimize'

/** The page that is speaking: always the top frame of a window, since messages of sub-frames are dropped. */
export interface Sender {
  readonly window: AppWindow
  /** True when it is the page of one of these windows, and that window lives. */
  trustedBy(...windows: (AppWindow | null | undefined)[]): boolean
}

export interface TrayOptions {
  icon: TrayImages
  tip: string
  menu: { label: string; run(): void }[]
  activate(): void
  /** Hears every change of the tray's `shown`. */
  onShown?(shown: boolean): void
}

/** The same drawing as RGBA PNG files of 16 × 16 and 32 × 32. */
export interface TrayImages {
  small: Uint8Array
  large: Uint8Array
  /** macOS recolours template images itself. */
  template: boolean
}

export interface Tray {
  /** False where the desktop shows no tray icons: a hidden window could then not be brought back, so minimise it. */
  readonly shown: boolean
  remove(): void
}

export interface NoticeOptions {
  title: string
  body: string
  /** The system has shown it. */
  show?(): void
  click?(): void
  close?(): void
  fail?(): void
}

export interface SaveOptions {
  title: string
  /** A whole path. */
  suggested: string
  filter: { name: string; extension: string }
}

export interface QuestionOptions {
  title: string
  message: string
  detail?: string
  buttons: string[]
  defaultId: number
  cancelId: number
}

/**
 * What the bridge function of the shell gets inside the page. The function is sent there as text, so it may use
 * nothing but its arguments and the page's own globals. Typed arrays, buffers and `undefined` arrive as they were.
 */
export interface PageChannels {
  /** Waits for the `handle` of this channel. */
  request(channel: string, ...args: unknown[]): Promise<unknown>
  /** One-way, to the `on` of this channel. */
  message(channel: string, ...args: unknown[]): void
  /** Hears the window's `send`; gives the remover of exactly this listener. */
  on(channel: string, run: (...args: unknown[]) => void): () => void
  /** Where a dropped or chosen file lies on disk; null for one that was made in the page. */
  pathForFile(file: unknown): Promise<string | null>
}

/** What `createDesktopPlatform` (see index.ts) is made from. */
export interface PlatformSetup<Data = undefined> {
  /** The application's name, as window titles, the task bar and notices show it. */
  name: string
  version: string
  packaged: boolean
  /** The data folder, already chosen; `applicationDataFolder(name)` gives the usual one. */
  data: string
  resources: string
  /** The folder of built pages. */
  pages: string
  /** The one other origin to which the main page may connect. */
  connectOrigin?: string
  /** The application's icon: a square PNG of 256 × 256 or more. */
  icon: Uint8Array
  /** Defines the page's bridge objects in the top frame of every window, before the first script of the page. */
  bridge: PageBridge<Data>
  /** The second argument of `bridge`. It travels as JSON. */
  bridgeData?: Data
}

export type PageBridge<Data> = (channels: PageChannels, data: Data) => void

/** This PC lacks something that windows need. The message is all that the person has to read. */
export class PlatformUnavailable extends Error {}
