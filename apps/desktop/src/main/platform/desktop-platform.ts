import type { Sealer } from '@pelmoria/engine'
import type { OffscreenOptions, OffscreenPage } from './offscreen'
import type { Rect } from './rect'
import type { CaptureOptions, WebViewOptions, WebViews } from './web-views'

/** Access to the browser program and the operating system. */
export interface DesktopPlatform {
  /**
   * How windows are created: "isolated" as an installed app of the browser, or "plain" as its ordinary app windows,
   * which always have a frame. Final once the first window has opened.
   */
  readonly mode: 'isolated' | 'plain'
  /** Whether `floating` windows work: frameless, above the others, and opened without taking the focus. */
  readonly canFloat: boolean
  readonly paths: { data: string; downloads: string; home: string; temp: string; resources: string }
  readonly packaged: boolean
  readonly version: string

  /** Starts the page server and the browser. Needs only the instance lock, so the engine can start meanwhile. */
  start(options: { headless: boolean }): Promise<void>
  /**
   * Runs the `onBeforeQuit` work, closes the windows, runs the `onWillQuit` work and ends the process with
   * `process.exitCode`. A signal, or "quit" in the browser's own menu, begins the same sequence.
   */
  quit(): Promise<void>
  onBeforeQuit(run: () => void | Promise<void>): void
  onWillQuit(run: () => void): void
  /** Starts `exe` when this process has ended. */
  relaunchAfterExit(exe: string, args?: string[]): void
  /**
   * False if another process holds the lock. That process has received `me`, so quit at once without changing anything.
   */
  takeInstanceLock(me: unknown, onSecond: (data: unknown) => void): Promise<boolean>

  /**
   * The page's messages are delivered only after this has resolved, so a caller that stores the window right away
   * recognises the first one. Links and new windows to web addresses open in the person's browser.
   */
  openWindow(options: WindowOptions): Promise<AppWindow>
  focusedWindow(): AppWindow | null
  /** Calls `run` with every window that `openWindow` creates from now on. */
  onWindow(run: (window: AppWindow) => void): void
  /** Calls `run` when a page, the browser or one of its helper processes ends unexpectedly. */
  onProcessGone(run: (process: ProcessGone) => void): void
  /**
   * The ids of this process, of the browser's processes, and of system programs that show a dialog for us right now.
   */
  processIds(): Promise<Set<number>>

  /** Has at least one display, and exactly one primary one. */
  displays(): Promise<Display[]>
  /** The display that shows most of the rectangle; otherwise the nearest one. */
  displayMatching(rect: Rect): Promise<Display>
  /** The primary display if the pointer's position is unknown. */
  displayAtPointer(): Promise<Display>
  /** On Windows and macOS these events come only while there is a tray icon. */
  power: { onSuspend(run: () => void): void; onResume(run: () => void): void }

  /**
   * Registers the handler of the page's `request` on this channel. If it throws, the request rejects with the same
   * message.
   */
  handle(channel: string, run: (sender: Sender, ...args: unknown[]) => unknown): void
  /** Registers the listener of the page's `message` on this channel. Its errors are logged. */
  on(channel: string, run: (sender: Sender, ...args: unknown[]) => unknown): void

  /** Views for pages of any site, shown on top of the window that `host` returns at the time. Call it once. */
  webViews(host: () => AppWindow | null, options: WebViewOptions): WebViews
  offscreen(options: OffscreenOptions): Promise<OffscreenPage>

  tray(options: TrayOptions): Tray
  notify(options: NoticeOptions): { close(): void }
  /** The system's clipboard. Needs a window, which may be hidden. */
  clipboard: { write(text: string): Promise<void>; read(): Promise<string>; clear(): Promise<void> }
  /**
   * False if the system refuses the microphone. Only macOS asks the person, on behalf of the browser, and that needs a
   * window.
   */
  requestMicrophoneAccess(): Promise<boolean>
  /**
   * Encrypts with a key in the system's keychain. Without a keychain nothing can be encrypted: no key is ever stored in
   * a file.
   */
  sealer: Sealer
  /**
   * Resolves with the index of the chosen button. Before `start`, and after it has failed, nobody can choose: the
   * question is written to the console, shown as a message if the system can do that, and counts as cancelled.
   */
  ask(options: QuestionOptions): Promise<number>
  /** Null if the person cancels; undefined if the desktop has no folder chooser. */
  pickFolder(options: { start: string; parent?: AppWindow }): Promise<string | null | undefined>
  /** The chosen path. Null if the person cancels; undefined if the desktop has no such dialog. */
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
  /** The display's bounds without task bars and docks. */
  workArea: Rect
  /** Physical pixels per device-independent pixel. */
  scale: number
  primary: boolean
}

export interface ProcessGone {
  /** "page" for the process of a page. */
  name: string
  reason: string
  /** Null if the browser does not report it. */
  exitCode: number | null
}

export interface WindowOptions {
  /** A file in the folder of pages, such as "index.html". */
  page: string
  /** Shown until the page sets its own title. The browser puts the application's name before it. */
  title: string
  /**
   * Without a position, the window opens where the last one of the same size was, otherwise in the middle of the
   * primary display.
   */
  x?: number
  y?: number
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  /** Fills the display on which the window is placed. */
  fullscreen?: boolean
  /**
   * Frameless, above all other windows, on every workspace and not in the task bar; hidden until `showInactive`. The
   * browser cannot open a hidden window: it has the focus for a moment. So open it in advance, while the person works
   * in one of our windows. Its page is opaque, and the browser draws small buttons over the right 110 px of its top 30
   * px.
   */
  floating?: boolean
  /** Hidden until `show`. Even so, the window has the focus for a moment when it opens. */
  hidden?: boolean
  /** The background colour until the page is drawn. */
  background: string
  /** Runs in each document that the window loads, but not in frames, before the page's own scripts. */
  script?: string
}

export interface AppWindow {
  readonly id: string
  /** The title from the options, or the one that the page has set since. */
  readonly title: string
  readonly visible: boolean
  readonly minimized: boolean
  readonly focused: boolean
  readonly destroyed: boolean
  /**
   * When the person last focused the window, pressed a key or a button in it, or scrolled, accurate to a minute. 0 if
   * never.
   */
  readonly usedAt: number
  /** Resolves once the page has loaded, or was closed before that. */
  readonly loaded: Promise<void>
  show(): Promise<void>
  /** Shows the window without taking the focus. */
  showInactive(): Promise<void>
  /** Hides the window; its page goes on running. Where the system cannot do that, the window is minimised. */
  hide(): Promise<void>
  minimize(): Promise<void>
  restore(): Promise<void>
  focus(): Promise<void>
  /** Same as the person's close button: `onClose` decides. */
  close(): Promise<void>
  /** Closes the window without asking. */
  destroy(): Promise<void>
  /** The last known bounds, also after closing. */
  bounds(): Rect
  /** Null while the window has no page. */
  contentOrigin(): Promise<ContentOrigin | null>
  /** Also works while the window is hidden. */
  setBounds(bounds: Partial<Rect>): Promise<void>
  setFullscreen(on: boolean): Promise<void>
  setMuted(on: boolean): Promise<void>
  /** A PNG of the page; null if the page is not drawn in time. */
  capture(options?: CaptureOptions): Promise<Buffer | null>
  onClose(decide: () => CloseAnswer): void
  /** Sends to the page's `on` listeners, once the page has loaded. */
  send(channel: string, ...args: unknown[]): void
  /**
   * Returns the unsubscribe function. "reloaded": the window has a new document; navigation within the page does not
   * count. "unresponsive": the page has not answered for 5 to 10 s.
   */
  on(event: WindowEvent, run: () => void): () => void
}

export type WindowEvent =
  'focus' | 'blur' | 'hide' | 'closed' | 'reloaded' | 'crashed' | 'unresponsive' | 'responsive'
export type CloseAnswer = 'close' | 'hide' | 'minimize'

/** The page that has sent a message. It is always the top frame of a window, since messages from frames are dropped. */
export interface Sender {
  readonly window: AppWindow
  /** Whether this is the page of one of these windows, and that window is still open. */
  trustedBy(...windows: (AppWindow | null | undefined)[]): boolean
}

export interface TrayOptions {
  icon: TrayImages
  tip: string
  menu: { label: string; run(): void }[]
  activate(): void
  /** Called when the desktop begins or stops showing the icon. */
  onShown?(shown: boolean): void
}

/** The same picture as RGBA PNG files of 16 × 16 and 32 × 32. */
export interface TrayImages {
  small: Uint8Array
  large: Uint8Array
  /** Whether macOS may recolour the icon to match its menu bar. */
  template: boolean
}

export interface Tray {
  /** False if the desktop shows no tray icons. A hidden window could then not be brought back, so minimise it. */
  readonly shown: boolean
  remove(): void
}

export interface NoticeOptions {
  title: string
  body: string
  /** Called when the system has shown the notice. */
  show?(): void
  click?(): void
  close?(): void
  fail?(): void
}

export interface SaveOptions {
  title: string
  /** An absolute path. */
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
 * The argument of the shell's bridge function inside the page. The function is sent there as text, so it can use only
 * its arguments and the page's own globals. Typed arrays, buffers and `undefined` are preserved.
 */
export interface PageChannels {
  /** Sends a request to the `handle` of this channel and awaits the answer. */
  request(channel: string, ...args: unknown[]): Promise<unknown>
  /** Sends a one-way message to the `on` of this channel. */
  message(channel: string, ...args: unknown[]): void
  /** Subscribes to what the window's `send` sends. Returns the unsubscribe function. */
  on(channel: string, run: (...args: unknown[]) => void): () => void
  /** The path on disk of a dropped or chosen file; null for a file that was created in the page. */
  pathForFile(file: unknown): Promise<string | null>
}

/** The options of `createDesktopPlatform` (see index.ts). */
export interface PlatformSetup<Data = undefined> {
  /** The application's name in window titles, the task bar and notices. */
  name: string
  version: string
  packaged: boolean
  /** The data folder; `applicationDataFolder(name)` returns the usual one. */
  data: string
  resources: string
  /** The folder of built pages. */
  pages: string
  /** The only other origin to which the main page may connect. */
  connectOrigin?: string
  /** The application's icon: a square PNG of 256 × 256 or more. */
  icon: Uint8Array
  /** Defines the page's bridge objects. Runs in the top frame of every window, before the first script of the page. */
  bridge: PageBridge<Data>
  /** The second argument of `bridge`, sent as JSON. */
  bridgeData?: Data
}

export type PageBridge<Data> = (channels: PageChannels, data: Data) => void

/** This PC lacks something that windows need. The message tells the person everything they need to know. */
export class PlatformUnavailable extends Error {}
