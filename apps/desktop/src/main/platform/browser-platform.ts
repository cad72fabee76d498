import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import { Listeners } from '@pelmoria/engine/basics'
import { BrowserWindow } from './chromium/browser-window'
import { ChannelTable } from './chromium/channel-table'
import { ChromiumHost } from './chromium/chromium-host'
import type { FromPage, ToPage } from './chromium/in-page/messages'
import { PageNotices } from './chromium/page-notices'
import { Questions } from './chromium/questions'
import { createWebViews } from './chromium/web-views/create-web-views'
import type {
  DesktopPlatform,
  Display,
  NoticeOptions,
  PlatformSetup,
  ProcessGone,
  Sender,
  Tray,
} from './desktop-platform'
import { displayAtPixel, matchingDisplay, primaryDisplay } from './displays'
import { EarlyStart } from './early-start'
import type { OffscreenPage } from './offscreen'
import type { InstanceLock } from './os/instance-lock'
import { keychainSealer } from './os/keychain-sealer'
import { LinuxNotices } from './os/linux-notices'
import { watchLinuxSleep } from './os/linux-power'
import { linuxTray } from './os/linux-tray'
import { setMacApplicationHidden } from './os/mac-application'
import { NativeWindows, windowSystem } from './os/native-windows'
import { openExternal, openPath, showInFolder } from './os/openers'
import { downloadsFolder } from './os/person-folders'
import { startSuccessor } from './os/relaunch'
import { scriptTray } from './os/script-tray'
import { chooseFolder, chooseSavePath } from './os/system-dialogs'
import { trayScript } from './os/tray-scripts'
import { QuitSequence } from './quit-sequence'
import { isWebAddress } from './web-address'

/**
 * How many crashes within five minutes are repaired. After that, a crashed page is not loaded again, and a crash of the
 * browser ends the application.
 */
const MAX_RECOVERIES = 3

interface PlatformWorld {
  env?: NodeJS.ProcessEnv
  exit?: () => void
  /** The instance lock and the browser that were already started for this data folder. */
  early?: EarlyStart
}

/** The platform on an installed Chromium-family browser, which draws the windows. */
export function createDesktopPlatform<Data>(
  setup: PlatformSetup<Data>,
  {
    env = process.env,
    exit = () => process.exit(),
    early = new EarlyStart(setup.data, env),
  }: PlatformWorld = {},
): DesktopPlatform {
  const channels = new ChannelTable()
  const windows = new Set<BrowserWindow>()
  const offscreenPages = new Set<OffscreenPage>()
  const screen = new NativeWindows()
  const windowListeners = new Listeners<[BrowserWindow]>()
  const processListeners = new Listeners<[ProcessGone]>()
  const sleepListeners = new Listeners<[asleep: boolean]>()
  let started: Promise<void> | undefined
  let headless = false
  let lock: InstanceLock | undefined
  let tray: Tray | undefined
  /** Runs when the person clicks the tray icon, or starts the installed app again. */
  let activate = () => {}
  /** The program that takes over after the exit, with its arguments. */
  let successor: [string, string[]] | undefined
  let crashes: number[] = []

  const host = new ChromiumHost({
    app: setup,
    pages: setup.pages,
    connectOrigin: setup.connectOrigin,
    launcher: early.launcher,
    env,
    onProcessGone: processListeners.emit,
    onStarted: () => activate(),
    onEnd: (inGoodOrder) => {
      if (!quitSequence.begun) void (inGoodOrder ? quitSequence.quit() : recover())
    },
  })
  const pageNotices = new PageNotices(setup.icon)
  const linuxNotices =
    process.platform === 'linux'
      ? new LinuxNotices({ name: setup.name, iconFile: host.iconFile }, env)
      : undefined
  const dialogPids = new Set<number>()
  const questions = new Questions({ host, screen }, displayAtPointer, dialogPids)

  const quitSequence = new QuitSequence(
    async () => {
      tray?.remove()
      for (const window of windows) window.onClose(() => 'close')
      await Promise.all([host.close(), ...[...offscreenPages].map((page) => page.destroy())])
    },
    async () => {
      try {
        if (successor) startSuccessor(...successor)
        await lock?.release()
      } finally {
        exit()
      }
    },
  )
  // Once quitting begins, a second start of the application has to wait until this process has ended. Otherwise it
  // would hand over to this process and quit as well.
  quitSequence.onBeforeQuit(() => lock?.stopAnswering())
  // The listeners stay: without one, a second signal would end the process while the engine is stopping.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
    process.on(signal, () => void quitSequence.quit())

  /** Records a crash of the browser or of a page. Returns false after too many crashes. */
  function recordCrash(what: string): boolean {
    const now = Date.now()
    crashes = [...crashes.filter((time) => now - time < 5 * 60_000), now]
    console.error(`[pelmoria] ${what} crashed`)
    return crashes.length <= MAX_RECOVERIES
  }

  /** After a crash of the browser, gives every window a new page. */
  async function recover(): Promise<void> {
    try {
      if (!recordCrash('the browser')) throw new Error('it crashes again and again')
      screen.forgetAll()
      await host.start(headless)
      for (const window of windows) await window.open()
    } catch (error) {
      console.error('[pelmoria] the browser could not be started again:', error)
      process.exitCode = 1
      await quitSequence.quit()
    }
  }

  /** Opens an address in the person's own browser. A page has tried to navigate to it. */
  function openForPage(url: string): void {
    if (isWebAddress(url)) openExternal(url).catch((error) => console.error('[pelmoria]', error))
  }

  /**
   * Shows a notification through the Linux desktop, with our name and icon. If that is not possible, the browser shows it.
   */
  async function notify(options: NoticeOptions): Promise<() => void> {
    const shown = await linuxNotices?.show(options).catch(() => undefined)
    if (shown) return shown
    const [window] = windows
    if (!window) throw new Error('no window to show the notice')
    await window.loaded // the browser opens no hidden page before it has a window
    return pageNotices.show(host.devtools, options)
  }

  async function displayAtPointer(): Promise<Display> {
    const [displays, pointer] = await Promise.all([
      host.displays(),
      screen.system?.pointer().catch(() => undefined),
    ])
    return pointer ? displayAtPixel(displays, pointer) : primaryDisplay(displays)
  }

  const systemWindowIdOf = (parent: unknown) => [...windows].find((one) => one === parent)?.systemWindowId()

  function windowClipboard() {
    const [window] = windows
    if (!window?.clipboard) throw new Error('no window to reach the clipboard')
    return window.clipboard
  }

  function handlePageMessage(
    window: BrowserWindow,
    message: FromPage,
    answer: (message: ToPage) => void,
  ): void {
    const sender: Sender = {
      window,
      trustedBy: (...trusted) => !window.destroyed && trusted.includes(window),
    }
    const reply = (id: number, result: Promise<unknown>) =>
      result.then(
        (value) => answer({ type: 'answer', id, result: value }),
        (error) =>
          answer({ type: 'failure', id, message: error instanceof Error ? error.message : String(error) }),
      )
    switch (message.type) {
      case 'request':
        void reply(message.id, channels.request(sender, message.channel, message.args))
        break
      case 'path':
        void reply(message.id, window.pathOf(message.id))
        break
      case 'message':
        channels.message(sender, message.channel, message.args)
        break
      case 'leave':
        openForPage(message.url)
    }
  }

  return {
    get canFloat() {
      return host.mode === 'isolated' && screen.system !== undefined
    },
    get mode() {
      return host.mode
    },
    paths: {
      data: setup.data,
      downloads: downloadsFolder({ env }),
      home: homedir(),
      temp: tmpdir(),
      resources: setup.resources,
    },
    packaged: setup.packaged,
    version: setup.version,

    start: (options) => {
      headless = options.headless
      screen.system = headless ? undefined : windowSystem(env)
      if (process.platform === 'darwin' && !headless) {
        screen.setAllHidden = (hidden) => setMacApplicationHidden(hidden, host.processId, setup.name)
      }
      started = host.start(headless)
      if (process.platform === 'linux') {
        started.then(() => watchLinuxSleep(env, sleepListeners.emit)).catch(() => {}) // no login service
      }
      return started
    },
    quit: quitSequence.quit,
    onBeforeQuit: quitSequence.onBeforeQuit,
    onWillQuit: quitSequence.onWillQuit,
    relaunchAfterExit: (exe, args = []) => {
      successor = [exe, args]
    },
    takeInstanceLock: async (me, onSecond) => {
      lock = await early.takeLock(me, onSecond)
      return lock !== undefined
    },

    openWindow: async (options) => {
      const window: BrowserWindow = new BrowserWindow(options, {
        host,
        screen,
        bridge: setup.bridge,
        bridgeData: setup.bridgeData,
        mayReload: () => recordCrash('a page'),
        receive: (message, answer) => handlePageMessage(window, message, answer),
      })
      await window.open()
      if (!window.destroyed) windows.add(window) // the person may have closed it at once
      window.on('closed', () => windows.delete(window))
      windowListeners.emit(window)
      // Listen to the page only after the caller has stored the window. Before that, it would refuse the page's
      // messages as those of an unknown window.
      setImmediate(() => window.listen())
      return window
    },
    focusedWindow: () => [...windows].find((window) => window.focused) ?? null,
    onWindow: windowListeners.add,
    onProcessGone: processListeners.add,
    processIds: async () => new Set([process.pid, ...(await host.processIds()), ...dialogPids]),

    displays: () => host.displays(),
    displayMatching: async (rect) => matchingDisplay(await host.displays(), rect),
    displayAtPointer,
    power: {
      onSuspend: (run) => sleepListeners.add((asleep) => asleep && run()),
      onResume: (run) => sleepListeners.add((asleep) => asleep || run()),
    },

    handle: channels.handle,
    on: channels.on,

    webViews: (window, options) =>
      createWebViews(
        {
          host,
          screen,
          window,
          windows,
          onWindow: windowListeners.add,
          waitingFolder: path.join(setup.data, 'waiting-downloads'),
        },
        options,
      ),
    offscreen: async (options) => {
      const { openOffscreenPage } = await import('./chromium/offscreen-browser')
      const page = await openOffscreenPage(setup.pages, env, options)
      offscreenPages.add(page)
      return { ...page, destroy: () => page.destroy().finally(() => offscreenPages.delete(page)) }
    },

    tray: (options) => {
      activate = options.activate
      tray =
        process.platform === 'linux'
          ? linuxTray(options, env)
          : scriptTray(trayScript(process.platform), options, {
              env,
              onSleep: sleepListeners.emit,
              onLogout: () => void quitSequence.quit(),
            })
      return tray
    },
    notify: (options) => {
      const shown = notify(options)
      shown.catch(() => options.fail?.())
      return { close: () => shown.then((close) => close()).catch(() => {}) } // it was never shown
    },
    requestMicrophoneAccess: async () =>
      process.platform !== 'darwin' || ((await [...windows][0]?.microphoneAllowed()) ?? true),
    clipboard: {
      write: async (text) => windowClipboard().write(text),
      read: async () => windowClipboard().read(),
      clear: async () => windowClipboard().write(''),
    },
    sealer: keychainSealer(setup.name),
    ask: async (options) => {
      const isStarted = await started?.then(
        () => true,
        () => false,
      )
      if (isStarted && !headless) {
        const answer = await questions.ask(options).catch(() => undefined)
        if (answer !== undefined) return answer
      }
      return questions.askWithoutWindow(options, !headless)
    },
    pickFolder: async ({ start, parent }) => chooseFolder(dialogPids, start, await systemWindowIdOf(parent)),
    saveFile: async (options) => chooseSavePath(dialogPids, options, await systemWindowIdOf(options.parent)),
    openExternal,
    openPath,
    showInFolder,
  }
}
