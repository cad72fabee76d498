// How long the person waits for the chat, relative to the bare browser with an almost empty page.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type ApplicationOptions, StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'
import { prepareBareBrowser } from './bare-browser'

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
const screen = await VirtualScreen.open()
process.on('exit', () => {
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})
const env = {
  ...process.env,
  HOME: folder,
  DISPLAY: screen.display,
  DBUS_SESSION_BUS_ADDRESS: undefined,
  NODE_EXTRA_CA_CERTS: undefined, // Where it is set, each start of Node.js takes 40 ms longer.
}

/** Script that waits until this element is painted and returns the system time of that moment. */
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
    new MutationObserver((_, changes) => {
      if (!there()) return
      changes.disconnect()
      requestAnimationFrame(() => setTimeout(() => resolve(Date.now())))
    }).observe(document, { attributes: true, childList: true, subtree: true })
  }),
]).then((times) => Math.max(...times))`

const msToShow = async (options?: ApplicationOptions, selector = '#composer') => {
  const start = Date.now()
  const started = new StartedApplication(folder, env, options)
  const shown = await started.numberFrom(shownAt(selector))
  await started.end('SIGTERM')
  return shown - start
}

// The first start sets up the PC and installs the pages in the browser profile, which the bare browser uses too. All
// apps are installed as well, since an unused app must not slow the start.
const first = new StartedApplication(folder, env)
const page = await first.page()
await page.locator('#composer').waitFor()
await page.evaluate(`(async () => {
  const { apps } = await pelmoria.call('apps.list', {})
  for (const { id, installed } of apps) if (!installed) await pelmoria.call('apps.install', { id })
})()`)
await first.end('SIGTERM')

const openBareBrowser = await prepareBareBrowser(folder, env)

const msToShowBarePage = async () => {
  const start = Date.now()
  const { debugged, browser } = openBareBrowser()
  const shown = await debugged.numberFrom(shownAt('p'))
  await browser.close()
  return shown - start
}

const { onNewestNode } = await import(path.resolve('scripts/testing/newest-node.mjs'))
const newest: ApplicationOptions = await onNewestNode(String(process.env.PELMORIA_BUILD))
await msToShow(newest) // Fills the compile cache of this Node.js version for the measured starts.

export default {
  'start to a chat that takes words, against the bare browser': {
    aim: 1.3,
    run: () => msToShow(),
    against: msToShowBarePage,
  },
  'the same until the rest of the chat is there': {
    aim: 1.6,
    run: () => msToShow({}, '[data-composer] #composer'),
    against: msToShowBarePage,
  },
  'the same on the newest Node.js': { aim: 1.3, run: () => msToShow(newest), against: msToShowBarePage },
}
