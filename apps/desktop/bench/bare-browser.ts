import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { applicationIcon } from '../src/main/icons'
import { BrowserProcess } from '../src/main/platform/chromium/browser-process'
import { appDescription, readAppId } from '../src/main/platform/chromium/installed-app'
import { PAGE_HOSTS } from '../src/main/platform/chromium/page-hosts'
import { startPageServer } from '../src/main/platform/chromium/page-server'
import { DebuggedBrowser } from '../test/support/debugged-browser'

/**
 * Returns a function that opens the application's browser with an almost empty page, in the same kind of window. The
 * application must have run in `folder` before, and must have ended.
 */
export const prepareBareBrowser = async (folder: string, env: NodeJS.ProcessEnv) => {
  const profile = path.join(folder, 'data', 'browser')
  const manifestId = `isolated-app://${await readAppId(profile, 'framed')}`
  const pages = path.join(folder, 'pages')
  mkdirSync(pages)
  writeFileSync(path.join(pages, 'index.html'), '<p>pelmoria</p>')
  const description = appDescription({ name: 'pelmoria', version: '1', icon: applicationIcon }, 'framed')
  const { port } = await startPageServer({
    folder: pages,
    hosts: new Map([[PAGE_HOSTS.framed, description]]),
  })

  return () => {
    const debugged = new DebuggedBrowser(folder)
    const browser = new BrowserProcess({ program: debugged.program, profile, headless: false, port, env })
    browser.devtools.browser.send('PWA.launch', { manifestId }).catch(() => {})
    return { debugged, browser }
  }
}
