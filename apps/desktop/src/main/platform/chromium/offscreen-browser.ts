import { readFile, rm } from 'node:fs/promises'
import path from 'node:path'
import { makeTempFolder } from '@pelmoria/engine/basics'
import { findBrowser } from '../../../../../../scripts/find-browser.mjs'
import type { OffscreenOptions, OffscreenPage } from '../offscreen'
import { TEXTS } from '../texts'
import { BrowserProcess } from './browser-process'
import { FOR_EVER_MS, type Session } from './devtools'
import { connectionHeaders } from './page-connections'
import { SANDBOX_ORIGIN } from './sandbox-pages'
import { evaluate } from './web-views/evaluate'

const PX_PER_INCH = 96

const FLAGS = [
  // Nothing is stored, so do not ask for access to the person's keychain.
  '--password-store=basic',
  '--use-mock-keychain',
  '--mute-audio',
  '--deny-permission-prompts',
  // Line heights are rounded to the display's pixels, so pages would differ from PC to PC.
  '--force-device-scale-factor=1',
]

/**
 * Prevents navigation inside the page. Refusing its request would be too late, since the parser has already stopped,
 * and "about:blank" causes no request.
 */
const STAY_IN_PLACE = `
  navigation.addEventListener('navigate', (event) => event.destination.sameDocument || event.preventDefault())
  window.close = window.print = () => {}
  window.open = () => null
`

/**
 * Makes a page print as it looks on screen. The browser scales a page down if anything sticks out on the right, and
 * moves what crosses the lower edge to a second sheet. So the root element becomes a box of the viewport's size that
 * clips the rest. Such a root no longer shows the body's background, so that is copied.
 */
const printStyleJs = (width: number, height: number) => `(() => {
  const { documentElement: root, body } = document
  const { backgroundColor, backgroundImage } = getComputedStyle(root)
  if (body && backgroundImage === 'none' && backgroundColor === 'rgba(0, 0, 0, 0)') {
    const { background } = getComputedStyle(body)
    body.style.cssText += '; transition: none !important; background: none !important'
    root.style.cssText += '; background: ' + background + ' !important'
  }
  const textContent = \`
    @page { size: ${width}px ${height}px !important; margin: 0 !important }
    html { transition: none !important; contain: size paint !important;
      min-height: ${height}px !important; max-height: ${height}px !important }\`
  document.head.append(Object.assign(document.createElement('style'), { textContent }))
})()`

/** Starts a second browser, without windows: the main browser does not draw hidden pages. */
export async function openOffscreenPage(
  pages: string,
  env: NodeJS.ProcessEnv,
  { page, allow }: OffscreenOptions,
): Promise<OffscreenPage> {
  const program = findBrowser({ env })
  if (!program) throw new Error(TEXTS.noBrowser)
  const body = (await readFile(path.join(pages, page))).toString('base64')
  const profile = await makeTempFolder('pelmoria-offscreen-')
  const browser = new BrowserProcess({
    program,
    profile,
    headless: true,
    port: 0,
    // Otherwise the browser writes its crash reports to the folder of the person's own browser.
    env: { ...env, CHROME_CONFIG_HOME: profile },
    flags: FLAGS,
  })
  const destroy = async () => {
    await browser.close()
    await rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {}) // it is a temporary folder
  }
  try {
    const target = await openTarget(browser)
    return { ...(await controlPage(target, { url: `${SANDBOX_ORIGIN}/${page}`, body }, allow)), destroy }
  } catch (error) {
    await destroy()
    throw error
  }
}

interface Target {
  id: string
  session: Session
}

async function openTarget({ devtools }: BrowserProcess): Promise<Target> {
  const { browser } = devtools
  const { browserContextId } = await browser.send('Target.createBrowserContext', { disposeOnDetach: true })
  await browser.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId })
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', browserContextId })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const session = devtools.session(sessionId)
  // Calls to a crashed page return only when the page is closed.
  session.on('Inspector.targetCrashed', () => {
    browser.send('Target.closeTarget', { targetId }).catch(() => {}) // the browser has ended too
  })
  return { id: targetId, session }
}

async function controlPage(
  { id, session }: Target,
  { url, body }: { url: string; body: string },
  allow: OffscreenOptions['allow'],
): Promise<Omit<OffscreenPage, 'destroy'>> {
  let size = { width: 0, height: 0 }
  let contextId: number | undefined
  /** Set while a page loads that we have navigated to. */
  let onLoad: (() => void) | undefined

  session.on('Fetch.requestPaused', ({ requestId, request, resourceType, frameId }) => {
    const isPage = resourceType === 'Document' && frameId === id
    const answer = () => {
      if (isPage && onLoad && request.url === url) {
        const headers = {
          'content-type': 'text/html; charset=utf-8',
          ...connectionHeaders(new URL(url).pathname),
        }
        const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }))
        return session.send('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders, body })
      }
      // With any other reason the browser's error page would replace ours.
      if (isPage) return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return allow(request.url) && !request.url.startsWith(`${SANDBOX_ORIGIN}/`)
        ? session.send('Fetch.continueRequest', { requestId })
        : session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    }
    answer().catch(() => {}) // the page is gone
  })
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    // Fails only if the dialog is already closed.
    session.send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => {})
  })
  session.on('Page.loadEventFired', () => onLoad?.())
  await Promise.all([
    session.send('Page.enable'),
    session.send('Fetch.enable'),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: STAY_IN_PLACE }),
    session.send('Emulation.setScrollbarsHidden', { hidden: true }),
    session.send('Emulation.setEmulatedMedia', {
      media: 'screen',
      // Fixed values in place of the person's system settings: high contrast would replace the page's colours.
      features: [
        { name: 'prefers-color-scheme', value: 'light' },
        { name: 'prefers-contrast', value: 'no-preference' },
        { name: 'forced-colors', value: 'none' },
      ],
    }),
  ])

  const run = <T>(code: string) => evaluate<T>(session, code, { contextId })
  return {
    run,
    async load(width, height) {
      size = { width, height }
      await session.send('Emulation.setDeviceMetricsOverride', {
        ...size,
        deviceScaleFactor: 1,
        mobile: false,
      })
      const loaded = new Promise<void>((resolve) => {
        onLoad = resolve
      })
      const { errorText } = await session.send('Page.navigate', { url })
      if (errorText) throw new Error(errorText)
      await loaded
      onLoad = undefined
      await session.send('Page.resetNavigationHistory') // otherwise "back" could leave the page
      contextId = (await session.send('Page.createIsolatedWorld', { frameId: id })).executionContextId
    },
    async png() {
      const { data } = await session.send('Page.captureScreenshot', { format: 'png' }, FOR_EVER_MS)
      return Buffer.from(data, 'base64')
    },
    async pdf() {
      const { width, height } = size
      await run(printStyleJs(width, height))
      const paper = { paperWidth: width / PX_PER_INCH, paperHeight: height / PX_PER_INCH }
      const margins = { marginTop: 0, marginRight: 0, marginBottom: 0, marginLeft: 0 }
      const { data } = await session.send(
        'Page.printToPDF',
        { ...paper, ...margins, printBackground: true, preferCSSPageSize: true },
        FOR_EVER_MS,
      )
      return Buffer.from(data, 'base64')
    },
  }
}
