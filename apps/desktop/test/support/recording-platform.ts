/*
 * Stands in for the desktop in tests of the shell: calls from the shell are noted in public
 * fields, and tests play the other side by setting answers or triggering events. The platform and
 * its windows share one channel table, so a handler registered on the platform receives what a
 * window's `ask` or `tell` sends. Payloads pass through the real wire format in both directions.
 * Windows change state only when the shell calls them or a test uses `happens`, and listeners run
 * synchronously within that call.
 */
import { Listeners } from '@pelmoria/engine/basics'
import { testSealer } from '@pelmoria/engine/testing/test-sealer'
import { ChannelTable } from '../../src/main/platform/chromium/channel-table'
import { wireFormat } from '../../src/main/platform/chromium/in-page/wire-format'
import type {
  AppWindow,
  CloseAnswer,
  DesktopPlatform,
  Display,
  NoticeOptions,
  ProcessGone,
  QuestionOptions,
  Rect,
  TrayOptions,
  WindowEvent,
  WindowOptions,
} from '../../src/main/platform/desktop-platform'
import { displayAtPixel, matchingDisplay } from '../../src/main/platform/displays'
import { QuitSequence } from '../../src/main/platform/quit-sequence'
import { ScriptedView } from './scripted-view'

/**
 * The same format as between the real page and process, so a value that does not survive the
 * transfer shows up in the tests too.
 */
const wire = wireFormat()
/** Returns the value as it arrives after the transfer between page and process. */
const transferred = <T>(value: T): T => (wire.unpack(wire.pack({ value })) as { value: T }).value

/**
 * A platform for tests of the shell. It records what the shell does, and tests simulate the pages, the person and the
 * operating system.
 */
export class RecordingPlatform implements DesktopPlatform {
  readonly mode = 'isolated'
  readonly packaged = false
  readonly version = '0.1.0'
  readonly paths

  /** Tests set what the person answers and chooses, and what the desktop supports. */
  answer: (question: QuestionOptions) => number = ({ cancelId }) => cancelId
  chosenFolder: string | null | undefined = null
  screens: Display[] = [
    {
      id: 1,
      bounds: { x: 0, y: 0, width: 1920, height: 1080 },
      workArea: { x: 0, y: 0, width: 1920, height: 1040 },
      scale: 1,
      primary: true,
    },
  ]
  pointer = { x: 0, y: 0 }
  hasTray = true
  lockIsFree = true
  startFails: Error | undefined

  /**
   * In the order of opening. Destroyed windows stay in the list, so tests can still examine them.
   */
  readonly windows: RecordingWindow[] = []
  readonly notices: NoticeOptions[] = []
  readonly questions: QuestionOptions[] = []
  readonly copied: string[] = []
  readonly opened: string[] = []
  readonly shownInFolder: string[] = []
  icon: TrayOptions | undefined
  started: { headless: boolean } | undefined
  successor: { exe: string; args: string[] } | undefined
  /** True once the real process would have exited. */
  ended = false

  /**
   * The listeners, the table and the quit sequence must be declared above the fields that take
   * their methods, because class fields are initialised from top to bottom.
   */
  private readonly channels = new ChannelTable()
  private readonly windowListeners = new Listeners<[AppWindow]>()
  private readonly processListeners = new Listeners<[ProcessGone]>()
  private readonly suspendListeners = new Listeners()
  private readonly resumeListeners = new Listeners()
  /**
   * Does nothing until the shell asks for the instance lock and hands over its callback.
   */
  private onSecond: (data: unknown) => void = () => {}
  private readonly quitSequence = new QuitSequence(
    async () => {
      // One after the other, so each window's `closed` listeners have run before the next window
      // goes. Windows already destroyed emit nothing again.
      for (const window of this.windows) await window.destroy()
    },
    () => {
      this.ended = true
    },
  )

  constructor(folder: string) {
    this.paths = { data: folder, downloads: folder, home: folder, temp: folder, resources: folder }
  }

  // Called by tests

  readonly processGone = this.processListeners.emit
  readonly suspend = this.suspendListeners.emit
  readonly resume = this.resumeListeners.emit

  /** Simulates another start of the application while this one runs. */
  secondStart(data: unknown): void {
    this.onSecond(data)
  }

  /** Chooses the entry with this label in the tray's menu. */
  pressTray(label: string): void {
    // Searches the menu that was last passed to `tray`. After the icon's removal there is none, so
    // this throws.
    const entry = this.icon?.menu.find((one) => one.label === label)
    if (!entry) throw new Error(`no tray entry "${label}"`)
    entry.run()
  }

  /** Simulates a request from a page that belongs to none of the windows. */
  strangerAsks(channel: string, ...args: unknown[]): Promise<unknown> {
    // This window shares the channels but is never added to `windows` or announced. Its sender
    // therefore fails a `trustedBy` check against the windows the shell has opened.
    return new RecordingWindow(this.channels).ask(channel, ...args)
  }

  // Called by the shell

  readonly start = async (options: { headless: boolean }): Promise<void> => {
    // On a simulated failure `started` stays undefined, so tests can tell that the start did not
    // succeed.
    if (this.startFails) throw this.startFails
    this.started = options
  }
  readonly quit = this.quitSequence.quit
  readonly onBeforeQuit = this.quitSequence.onBeforeQuit
  readonly onWillQuit = this.quitSequence.onWillQuit
  readonly relaunchAfterExit = (exe: string, args: string[] = []): void => {
    this.successor = { exe, args }
  }
  readonly takeInstanceLock = async (_me: unknown, onSecond: (data: unknown) => void): Promise<boolean> => {
    // The callback is kept even if the lock is taken, so the answer alone tells the shell whether
    // it is the first instance.
    this.onSecond = onSecond
    return this.lockIsFree
  }

  readonly openWindow = async (options: WindowOptions): Promise<RecordingWindow> => {
    const window = new RecordingWindow(this.channels, options)
    // Added before the listeners run, so they already find the window in `windows`.
    this.windows.push(window)
    this.windowListeners.emit(window)
    return window
  }
  /**
   * Focusing one window does not blur another. If a test leaves two focused, the one opened first
   * is returned.
   */
  readonly focusedWindow = (): AppWindow | null => this.windows.find((window) => window.focused) ?? null
  readonly onWindow = this.windowListeners.add
  readonly onProcessGone = this.processListeners.add
  canFloat = true
  readonly processIds = async () => new Set([process.pid])
  readonly displays = async (): Promise<Display[]> => this.screens
  readonly displayMatching = async (rect: Rect): Promise<Display> => matchingDisplay(this.screens, rect)
  readonly displayAtPointer = async (): Promise<Display> => displayAtPixel(this.screens, this.pointer)
  readonly power = { onSuspend: this.suspendListeners.add, onResume: this.resumeListeners.add }
  readonly handle = this.channels.handle
  readonly on = this.channels.on

  readonly webViews = () => ({ create: () => new ScriptedView() })

  readonly tray = (options: TrayOptions) => {
    // Recorded even when `hasTray` is false, so the menu can be checked in both cases.
    this.icon = options
    return { shown: this.hasTray, remove: () => (this.icon = undefined) }
  }
  readonly notify = (options: NoticeOptions) => {
    this.notices.push(options)
    return { close: () => options.close?.() }
  }
  readonly clipboard = {
    write: async (text: string) => void this.copied.push(text),
    read: async () => this.copied.at(-1) ?? '',
    // Clearing adds an entry instead of emptying the list, so tests still see what was copied
    // before.
    clear: async () => void this.copied.push(''),
  }
  readonly requestMicrophoneAccess = async () => true
  readonly sealer = testSealer()
  readonly ask = async (question: QuestionOptions): Promise<number> => {
    this.questions.push(question)
    return this.answer(question)
  }
  readonly pickFolder = async () => this.chosenFolder
  readonly saveFile: DesktopPlatform['saveFile'] = async () => null
  /**
   * Rejects instead of throwing, so callers meet the failure where they await it.
   */
  readonly offscreen = () => Promise.reject(new Error('this platform draws nothing'))
  readonly openExternal = async (url: string): Promise<void> => void this.opened.push(url)
  /**
   * Shares `opened` with `openExternal`, which keeps the order of both kinds.
   */
  readonly openPath = async (path: string): Promise<void> => void this.opened.push(path)
  readonly showInFolder = async (path: string): Promise<void> => void this.shownInFolder.push(path)
}

export class RecordingWindow implements AppWindow {
  readonly id = crypto.randomUUID()
  title: string
  visible: boolean
  fullscreen: boolean
  muted = false
  minimized = false
  focused = false
  destroyed = false
  usedAt = 0
  readonly loaded = Promise.resolve()
  /** Everything that was sent to the page. */
  readonly pushes: { channel: string; args: unknown[] }[] = []
  private place: Rect
  private decide: () => CloseAnswer = () => 'close'
  private readonly listeners: { event: WindowEvent; run: () => void }[] = []

  constructor(
    private readonly channels: ChannelTable,
    readonly options?: WindowOptions,
  ) {
    const { title = '', x = 0, y = 0, width = 0, height = 0, fullscreen = false, floating } = options ?? {}
    this.title = title
    // Floating windows begin hidden and appear only with `show` or `showInactive`.
    this.visible = !floating
    this.fullscreen = fullscreen
    this.place = { x, y, width, height }
  }

  // Called by tests

  /** Simulates a request from this window's page. */
  async ask(channel: string, ...args: unknown[]): Promise<unknown> {
    // Arguments and result are both transferred, as the handler and the page never hold the same
    // object. If the handler fails, the returned promise rejects.
    return transferred(await this.channels.request(this.sender(), channel, transferred(args)))
  }

  /** Simulates a one-way message from this window's page. */
  tell(channel: string, ...args: unknown[]): void {
    this.channels.message(this.sender(), channel, transferred(args))
  }

  /** Simulates a change of the window that the shell has not caused. */
  happens(event: WindowEvent): void {
    // The state changes before the listeners run, so they read the new values.
    if (event === 'focus' || event === 'blur') this.focused = event === 'focus'
    if (event === 'closed') this.destroyed = true
    // Runs over a copy, because a listener may unsubscribe during its call, which would otherwise
    // make the loop skip the next one.
    for (const listener of [...this.listeners]) if (listener.event === event) listener.run()
  }

  // Called by the shell

  async show(): Promise<void> {
    this.visible = true
  }
  async showInactive(): Promise<void> {
    this.visible = true
  }
  async hide(): Promise<void> {
    // Hiding a hidden window emits nothing. A visible one loses the focus as well, but only `hide`
    // is emitted, without a `blur`.
    if (!this.visible) return
    this.visible = false
    this.focused = false
    this.happens('hide')
  }
  async minimize(): Promise<void> {
    this.minimized = true
  }
  async restore(): Promise<void> {
    this.minimized = false
  }
  async focus(): Promise<void> {
    if (!this.focused) this.happens('focus')
  }
  async close(): Promise<void> {
    // Asks the shell's callback first, as a click on the close button would. `destroy` skips this
    // question.
    const answer = this.decide()
    if (answer === 'close') await this.destroy()
    else await (answer === 'hide' ? this.hide() : this.minimize())
  }
  async destroy(): Promise<void> {
    // The check makes `closed` fire only once, even if the quit sequence destroys the window
    // again.
    if (!this.destroyed) this.happens('closed')
  }
  bounds(): Rect {
    // A copy, so callers cannot move the window by changing the result.
    return { ...this.place }
  }
  async contentOrigin() {
    return this.destroyed ? null : { x: this.place.x, y: this.place.y, zoom: 1 }
  }
  async setBounds(bounds: Partial<Rect>): Promise<void> {
    // Sides that are not given keep their value: `{ x: 10 }` moves the window and leaves its size.
    // No event is emitted.
    this.place = { ...this.place, ...bounds }
  }
  async setFullscreen(on: boolean): Promise<void> {
    this.fullscreen = on
  }
  async setMuted(on: boolean): Promise<void> {
    this.muted = on
  }
  async capture(): Promise<Buffer | null> {
    return null
  }
  onClose(decide: () => CloseAnswer): void {
    this.decide = decide
  }
  send(channel: string, ...args: unknown[]): void {
    // Transferred at the time of sending, as for a real page.
    this.pushes.push({ channel, args: transferred(args) })
  }
  on(event: WindowEvent, run: () => void): () => void {
    // A new object for each call, so the same function can be registered twice and removed
    // separately.
    const listener = { event, run }
    this.listeners.push(listener)
    return () => void this.listeners.splice(this.listeners.indexOf(listener), 1)
  }

  private sender() {
    // Compares by identity and reads `destroyed` when asked, so a sender kept by a handler loses
    // its trust once the window has closed.
    return { window: this, trustedBy: (...windows: unknown[]) => !this.destroyed && windows.includes(this) }
  }
}
