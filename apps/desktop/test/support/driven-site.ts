/*
 * Shows a test's markup at an https address and gives two ways into the same document. The test
 * acts on the Playwright page as the person does, while product code gets a handle whose scripts
 * and screenshots go to that page. The route must be in place before the page goes to the address.
 */
import type { BrowserContextOptions } from 'playwright-core'
import type { CaptureOptions, RunOptions } from '../../src/main/platform'
import { builtPages } from './built-pages'
import { ScriptedPage } from './scripted-view'

export const SITE = 'https://shop.example'

/**
 * Returns a function that opens markup as an https page. The test uses the page as the person, and the product runs
 * scripts in it.
 */
export const drivenSites = () => {
  const openBuilt = builtPages()
  return async (markup: string, options?: BrowserContextOptions) => {
    const page = await openBuilt('kit.html', options)
    // Answers the page's https requests without the network. The browser adds a slash to the bare
    // address, hence the comparison with one; any other address gets the text "next".
    await page.route(/^https:/, (route) =>
      route.fulfill({
        contentType: 'text/html; charset=utf-8',
        headers: { 'access-control-allow-origin': '*' },
        body: route.request().url() === `${SITE}/` ? `<!doctype html>${markup}` : 'next',
      }),
    )
    await page.goto(SITE)
    const session = await page.context().newCDPSession(page)

    const run = async <T>(expression: string, { world }: RunOptions = {}): Promise<T> => {
      const frameId = (await session.send('Page.getFrameTree')).frameTree.frame.id
      // The world is requested on every call, because a navigation destroys the earlier contexts.
      // Without a `world`, the script runs among the page's own scripts.
      const made = world && (await session.send('Page.createIsolatedWorld', { frameId, worldName: world }))
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
        expression,
        contextId: made ? made.executionContextId : undefined,
        awaitPromise: true,
        returnByValue: true,
      })
      // An exception in the page arrives as a normal protocol answer, so it must be turned into a
      // rejection here.
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
      return result.value
    }
    const captures: CaptureOptions[] = []
    // Records the options of each request before the screenshot, so a test can check what the
    // product asked for.
    const capture = async (asked: CaptureOptions = {}) => {
      captures.push(asked)
      return page.screenshot({ clip: asked.clip })
    }
    return { page, captures, handle: Object.assign(new ScriptedPage(), { run, capture }) }
  }
}
