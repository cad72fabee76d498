// How long the person waits for the chat, against the browser alone with a page that says nothing.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { DebuggedBrowser } from '../../../scripts/testing/debugged-browser'
import { StartedApplication } from '../../../scripts/testing/started-application'
import { VirtualScreen } from '../../../scripts/testing/virtual-screen'
import { applicationIcon } from '../src/main/icons'
import { BrowserHost } from '../src/main/platform/browser-host'
import { BrowserProcess } from '../src/main/platform/browser-process'
import { PAGE_HOST } from '../src/main/platform/installed-app'
import { startPageServer } from '../src/main/platform/page-server'

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
const screen = await VirtualScreen.open()
process.on('exit', () => {
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})
const env = { ...process.env, HOME: folder, DISPLAY: screen.display, DBUS_SESSION_BUS_ADDRESS: undefined }

/** When the page had something to see, by the clock on the wall. The composer is there from the first moment. */
const paintedAt = (page: Page): Promise<number> =>
  page.evaluate(`new Promise((resolve) => {
    new PerformanceObserver((paints) => {
      const [first] = paints.getEntriesByName('first-contentful-paint')
      if (first) resolve(performance.timeOrigin + first.startTime)
    }).observe({ type: 'paint', buffered: true })
  })`)

const application = async () => {
  const start = Date.now()
  const started = new StartedApplication(folder, env)
  const painted = await paintedAt(await started.page())
  await started.end('SIGTERM')
  return painted - start
}

// Only the very first start looks for missing programs before it opens.
const first = new StartedApplication(folder, env)
await (await first.page()).getByRole('textbox', { name: '메시지 입력' }).waitFor()
await first.end('SIGTERM')

const pages = path.join(folder, 'pages')
mkdirSync(pages)
writeFileSync(path.join(pages, 'index.html'), '<p>pelmoria</p>')
const profile = path.join(folder, 'browser')
const app = { name: 'pelmoria', version: '1', icon: applicationIcon }
const installer = new BrowserHost({ app, pages, profile, env, onEnd: () => {} })
await installer.start(false)
await installer.close()
const { port } = await startPageServer({ host: PAGE_HOST, folder: pages, made: new Map() })

const bareBrowser = async () => {
  const debugged = new DebuggedBrowser(folder)
  const start = Date.now()
  const browser = new BrowserProcess({ program: debugged.program, profile, headless: false, port, env })
  browser.devtools.browser.send('PWA.launch', { manifestId: installer.origin }).catch(() => {})
  let page = await debugged.page()
  while (!page) {
    await pause(20)
    page = await debugged.page()
  }
  const painted = await paintedAt(page)
  await browser.close()
  return painted - start
}

export default {
  'start to a chat that takes words, against the bare browser': {
    aim: 1.3,
    run: application,
    against: bareBrowser,
  },
}
