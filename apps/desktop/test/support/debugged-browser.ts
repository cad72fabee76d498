import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { type ConnectOverCDPTransport, chromium, type Page } from 'playwright-core'
import { WebSocket } from 'ws'
import { findBrowser } from '../../../../scripts/find-browser.mjs'
import { UNUSED_FEATURES } from '../../src/main/platform/chromium/browser-process'

export const WINDOW_MODES = ['isolated', 'plain'] as const
export type WindowMode = (typeof WINDOW_MODES)[number]

/** `PELMORIA_TEST_MODE=plain` runs any test of the started application in ordinary app windows. */
const usualMode = (): WindowMode => (process.env.PELMORIA_TEST_MODE === 'plain' ? 'plain' : 'isolated')

/** The browser's flags for each mode. The application is not told the mode: it finds out whether isolated apps work. */
const MODE_FLAGS = {
  isolated: '',
  plain: `--disable-features=${['IsolatedWebApps', 'IsolatedWebAppDevMode', ...UNUSED_FEATURES]}`,
}

/**
 * The browser runs these slow scripts to add an app to the desktop's menu, and opens no window or tab until they have
 * ended. Here they do nothing; platform-pages.test.ts uses the real ones.
 */
const MENU_SCRIPTS = ['xdg-desktop-menu', 'xdg-icon-resource', 'xdg-mime']

/** The browser of this PC with remote debugging, through which tests reach the application's window. */
export class DebuggedBrowser {
  /**
   * The path of a script that starts the browser with remote debugging. The application uses it like any other browser.
   */
  readonly program: string
  private readonly log: string

  constructor(folder: string, mode = usualMode(), flags = '') {
    this.program = path.join(folder, `browser-${randomUUID()}`)
    this.log = `${this.program}.log`
    const options = '--remote-debugging-port=0 --no-proxy-server --use-fake-device-for-media-stream'
    writeFileSync(this.log, '')
    const scripts = `${this.program}.bin`
    mkdirSync(scripts)
    for (const name of MENU_SCRIPTS) symlinkSync('/bin/true', path.join(scripts, name))
    writeFileSync(
      this.program,
      `#!/bin/sh\nexport PATH='${scripts}':"$PATH"\nexec '${findBrowser()}' ${options} "$@" ${flags} ${MODE_FLAGS[mode]} 2>>'${this.log}'\n`,
      {
        mode: 0o700,
      },
    )
  }

  /** The page of the application's window; undefined until there is one. */
  async page(): Promise<Page | undefined> {
    const { address } = this
    return address && (await windowAt(address)) ? connect(address, path.dirname(this.program)) : undefined
  }

  /**
   * Evaluates an expression in a page of the application, as soon as that page exists and the result is a number. Use
   * it for measurements: a page to which Playwright is connected compiles its scripts twice, and reports that it has
   * the focus.
   */
  async numberFrom(expression: string, page = 'index.html'): Promise<number> {
    for (;;) {
      const { address } = this
      const window = address && (await windowAt(address, page))
      const number = window && (await numberAt(window, expression))
      if (typeof number === 'number') return number
      await pause(20)
    }
  }

  /** The debugging address of the browser that was started last. */
  private get address(): string | undefined {
    return readFileSync(this.log, 'utf8')
      .match(/ws:\/\/127\S+/g)
      ?.at(-1)
  }
}

type WindowTarget = { url: string; webSocketDebuggerUrl: string }

const windowAt = async (address: string, page = '.html'): Promise<WindowTarget | undefined> => {
  const targets = await fetch(new URL('/json/list', address.replace('ws', 'http')))
    .then((answer) => answer.json() as Promise<WindowTarget[]>)
    .catch(() => []) // This browser has ended, and the application may start another.
  return targets.find(({ url }) => /^(isolated-app|http):/.test(url) && url.endsWith(page))
}

/** Undefined if the document was replaced meanwhile. */
const numberAt = async ({ webSocketDebuggerUrl }: WindowTarget, expression: string): Promise<unknown> => {
  const socket = new WebSocket(webSocketDebuggerUrl)
  await once(socket, 'open')
  const params = { expression, awaitPromise: true, returnByValue: true }
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
  const [answer] = await once(socket, 'message')
  socket.close()
  return JSON.parse(String(answer)).result?.result.value
}

const connect = async (address: string, artifactsDir: string): Promise<Page | undefined> => {
  const socket = new WebSocket(address)
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  const transport: ConnectOverCDPTransport = {
    send: (message: object) => socket.send(JSON.stringify(message)),
    close: () => socket.close(),
  }
  socket.on('message', (text) => {
    // Playwright ignores windows of installed apps, whose targets have the type "app".
    transport.onmessage?.(JSON.parse(String(text).replaceAll('"type":"app"', '"type":"page"')))
  })
  const browser = await chromium.connectOverCDP(transport, { noDefaults: true, artifactsDir })
  const page = browser.contexts()[0]?.pages()[0]
  // The next try opens another connection, and every open one delays new pages.
  if (!page) socket.close()
  // Without a listener Playwright would answer whether the window may close.
  page?.on('dialog', () => {})
  return page
}
