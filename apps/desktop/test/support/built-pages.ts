import path from 'node:path'
import type { Browser, BrowserContextOptions, Page } from 'playwright-core'
import { afterAll, beforeAll, onTestFinished } from 'vitest'
import { launchBrowser } from './page-browser'

const ORIGIN = 'http://application.invalid'

/** Far more than any action needs, and little enough for a fault to show soon. */
const PATIENCE_MS = 30_000

type Options = BrowserContextOptions & {
  /** Sees the page before its first script runs. */
  prepare?: (page: Page) => Promise<void>
}

/**
 * Gives the tests of a file one browser, and a way to open a built page in it without the application around it. The
 * page closes with its test.
 */
export const builtPages = (look: BrowserContextOptions = {}) => {
  let browser: Browser | undefined
  beforeAll(async () => {
    browser = await launchBrowser()
  })
  afterAll(() => browser?.close())

  return async (file: string, { prepare, ...options }: Options = {}): Promise<Page> => {
    if (!browser) throw new Error('A page is opened within a test.')
    const page = await browser.newPage({ ...look, ...options })
    onTestFinished(() => page.close())
    page.setDefaultTimeout(PATIENCE_MS)
    await prepare?.(page)
    await page.route(`${ORIGIN}/**`, (route) =>
      route.fulfill({
        path: path.join(String(process.env.PELMORIA_BUILD), 'ui', new URL(route.request().url()).pathname),
      }),
    )
    await page.goto(`${ORIGIN}/${file}`)
    return page
  }
}
