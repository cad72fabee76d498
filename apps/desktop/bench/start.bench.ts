// How long the person waits for the chat, against the browser alone with a page that says nothing.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { applicationIcon } from '../src/main/icons'
import { BrowserProcess } from '../src/main/platform/chromium/browser-process'
import { appDescription, PAGE_HOSTS, readAppId } from '../src/main/platform/chromium/installed-app'
import { startPageServer } from '../src/main/platform/chromium/page-server'
import { DebuggedBrowser } from '../test/support/debugged-browser'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
const screen = await VirtualScreen.open()
process.on('exit', () => {
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})
const env = { ...process.env, HOME: folder, DISPLAY: screen.display, DBUS_SESSION_BUS_ADDRESS: undefined }

/** When the page had something to see, and among it this element, by the clock on the wall. */
const shownAt = (selector: string) => `Promise.all([
  new Promise((resolve) => {
    new PerformanceObserver((paints) => {
      const [first] = paints.getEntriesByName('first-contentful-paint')
      if (first) resolve(performance.timeOrigin + first.startTime)
    }).observe({ type: 'paint', buffered: true })
  }),
  new Promise((resolve) => {
    const there = () => document.querySelector('${selector}')
    if (there()) return resolve(0)
    new MutationObserver(() => there() && resolve(Date.now())).observe(document, { childList: true, subtree: true })
  }),
]).then((times) => Math.max(...times))`

const application = async () => {
  const start = Date.now()
  const started = new StartedApplication(folder, env)
  const shown = await started.numberFrom(shownAt('#composer'))
  await started.end('SIGTERM')
  return shown - start
}

// The first start of all sets the PC up and installs the pages, which the bare browser then has too.
const first = new StartedApplication(folder, env)
await (await first.page()).locator('#composer').waitFor()
await first.end('SIGTERM')

const profile = path.join(folder, 'data', 'browser')
const manifestId = `isolated-app://${await readAppId(profile, 'framed')}`
const pages = path.join(folder, 'pages')
mkdirSync(pages)
writeFileSync(path.join(pages, 'index.html'), '<p>pelmoria</p>')
const made = appDescription({ name: 'pelmoria', version: '1', icon: applicationIcon }, 'framed')
const { port } = await startPageServer({ folder: pages, hosts: new Map([[PAGE_HOSTS.framed, made]]) })

const bareBrowser = async () => {
  const debugged = new DebuggedBrowser(folder)
  const start = Date.now()
  const browser = new BrowserProcess({ program: debugged.program, profile, headless: false, port, env })
  browser.devtools.browser.send('PWA.launch', { manifestId }).catch(() => {})
  const shown = await debugged.numberFrom(shownAt('p'))
  await browser.close()
  return shown - start
}

export default {
  'start to a chat that takes words, against the bare browser': {
    aim: 1.3,
    run: application,
    against: bareBrowser,
  },
}
