import path from 'node:path'
import type { PanelTool } from '@pelmoria/contract'
import type { Page } from 'playwright-core'
import { launchBrowser } from './page-browser'

const ORIGIN = 'http://application.invalid'

/**
 * Opens a panel window of the built pages, without the application. `answers` is the source code of the page's engine:
 * an object with its methods, which may send events with `tell`. Close the page's browser at the end.
 */
export const openPanelPage = async (tool: PanelTool, answers: string): Promise<Page> => {
  const browser = await launchBrowser()
  const page = await browser.newPage({ viewport: { width: 1280, height: 1000 } })
  await page.addInitScript(`{
    const listeners = new Set()
    const tell = (event) => listeners.forEach((listener) => listener(event))
    const answers = { 'setup.status': () => ({ ready: true, items: [], login: 'done' }), ...${answers} }
    globalThis.pelmoria = {
      version: 9,
      call: async (method, params) => {
        if (!answers[method]) throw new Error('unknown method: ' + method)
        return structuredClone(answers[method](params))
      },
      onEvent: (listener) => {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    }
    globalThis.pelmoriaShell = { panels: { self: async () => ({ tool: '${tool}', sessionKey: 's1', title: '' }) } }
  }`)
  await page.route(`${ORIGIN}/**`, (route) =>
    route.fulfill({
      path: path.join(String(process.env.PELMORIA_BUILD), 'ui', new URL(route.request().url()).pathname),
    }),
  )
  await page.goto(`${ORIGIN}/index.html`)
  return page
}
