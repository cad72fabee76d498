import path from 'node:path'
import type { Browser } from 'playwright-core'

/** The two ways out of the page, answered by the test. */
const BRIDGE = `{
  const listeners = new Set()
  globalThis.tell = (event) => listeners.forEach((listener) => listener(event))
  globalThis.pelmoria = {
    version: 9,
    call: (method, params) => callEngine(method, params),
    onEvent: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  globalThis.pelmoriaShell = { pickFolder: () => callShell('pickFolder') }
}`

const ORIGIN = 'http://application.invalid'

/** What the page has noted where nothing is missing. */
const READY = [{ origin: ORIGIN, localStorage: [{ name: 'pelmoria.setup.ready', value: 'yes' }] }]

/** The logins of a person who has added none, as most tests have it. */
const NO_ACCOUNTS = { accounts: [], auto: true }

interface Answers {
  engine: (method: string, params: object) => unknown
  shell?: (operation: string) => unknown
  /** A PC on which the application has never been ready. */
  newPc?: boolean
}

/** Opens the built page of the main window; without answers, as a browser would that knows nothing of the application. */
export const openApplication = async (browser: Browser, answers?: Answers) => {
  const origins = answers?.newPc ? [] : READY
  const page = await browser.newPage({ storageState: { cookies: [], origins } })
  if (answers) {
    await page.exposeFunction('callEngine', async (method: string, params: object) => {
      const answer = await answers.engine(method, params)
      return method === 'accounts.list' ? { ...NO_ACCOUNTS, ...(answer as object) } : answer
    })
    await page.exposeFunction('callShell', answers.shell ?? (() => null))
    await page.addInitScript(BRIDGE)
  }
  await page.route(`${ORIGIN}/**`, (route) =>
    route.fulfill({
      path: path.join(String(process.env.PELMORIA_BUILD), 'ui', new URL(route.request().url()).pathname),
    }),
  )
  await page.goto(`${ORIGIN}/index.html`)
  return page
}
