import { hasWebScheme, isBrowserKey, isReloadKey, parseUrl } from '@pelmoria/contract'
import type { Session } from '../devtools'
import { refuseScreen } from './refuse-screen.js'

/** A script world that the site cannot reach. */
export const GUARD_WORLD = 'pelmoria-guard'
/** Milliseconds since the last key in a document, in its guard's world. */
export const TYPED_AGO_JS = 'performance.now() - (globalThis.pelmoriaTypedAt ?? -1e9)'
/** Where a document last sent a form that is no address, in its guard's world. */
export const POSTED_TO_JS = 'globalThis.pelmoriaPostedTo'
export const TITLE_BINDING = 'pelmoriaTitle'
const CLICK_BINDING = 'pelmoriaUnfocusedClick'
const STEP_BINDING = 'pelmoriaStep'
/** What the guard asks with `confirm`, in place of the browser. */
export const LEAVE_QUESTION = 'pelmoria: leave this page?'
/** Whether the top document may be left for another place of its history, or for an address (0). */
export const mayLeaveJs = (steps: -1 | 0 | 1): string => `globalThis.pelmoriaMayLeave?.(${steps}) ?? true`

/** The browser's viewer of PDF files is a frame of an extension. */
const FRAME_POLICY = ['frame-src', 'object-src']
  .map((kind) => `${kind} http: https: blob: data: chrome-extension:`)
  .join('; ')

/** The browser lets an embedded page go without asking, and what the person typed there with it. */
const LEAVE_JS = `
  const mayLeave = () => {
    if (!navigator.userActivation.hasBeenActive) return true
    const event = document.createEvent('BeforeUnloadEvent')
    event.initEvent('beforeunload', false, true)
    dispatchEvent(event)
    return !(event.defaultPrevented || event.returnValue) || confirm('${LEAVE_QUESTION}')
  }
  globalThis.pelmoriaMayLeave = (steps) => {
    const next = steps && navigation.entries()[navigation.currentEntry?.index + steps]
    return next?.sameDocument || mayLeave()
  }
  navigation.addEventListener('navigate', (event) => {
    const leaves = !event.destination.sameDocument && event.downloadRequest === null
    if (leaves && event.cancelable && !event.defaultPrevented && !mayLeave()) event.preventDefault()
  })
`

/** The browser takes these for steps of our own page. */
const STEP_JS = `
  hear('mouseup', ({ button }) => button > 2 && ${STEP_BINDING}(button === 3 ? 'back' : 'forward'))
  hear('keydown', (event) => {
    const step = { ArrowLeft: 'back', ArrowRight: 'forward' }[event.key]
    const held = event.altKey && !event.ctrlKey && !event.shiftKey && !navigator.platform.startsWith('Mac')
    if (step && held && !event.defaultPrevented) ${STEP_BINDING}(step)
  })
`

/**
 * Runs in every document of a site. Unguarded, a mail link starts another program, and keys that the site leaves
 * alone would reload or close our own window.
 */
const guardJs = (embedded: boolean) => `{
  const onTop = top === window
  const allowed = onTop ? /^(?:https?|javascript):/i : /^(?:https?|javascript|about|blob|data):/i
  const mayOpen = (url, download) => allowed.test(url) || (download && /^(?:blob|data):/i.test(url))
  const linkOf = (event) => event.composedPath().find((node) => node.matches?.('a[href], area[href]'))

  // No script hears of a frame's first address. The policy holds on after its element has gone.
  const policy = document.createElementNS('http://www.w3.org/1999/xhtml', 'meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = '${FRAME_POLICY}'
  const head = document.createElementNS(policy.namespaceURI, 'head')
  head.append(policy)
  ;(document.documentElement ?? document).prepend(head)
  head.remove()

  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (!sameDocument && !mayOpen(url, event.downloadRequest !== null)) event.preventDefault()
  })
  // A document that is written anew has lost its listeners.
  const listeners = []
  const hear = (...listener) => listeners.push(listener)
  const listen = () => listeners.forEach((listener) => addEventListener(...listener))
  new MutationObserver(listen).observe(document, { childList: true })
  for (const type of ['click', 'auxclick']) {
    hear(type, (event) => {
      const link = linkOf(event)
      if (typeof link?.href === 'string' && !mayOpen(link.href, link.hasAttribute('download'))) event.preventDefault()
    }, true)
    // The browser tells nobody of a tab that it opens for such a click, and asks for a page twice that has no opener:
    // for the window that is refused, and for our tab.
    hear(type, (event) => {
      const link = linkOf(event)
      const elsewhere = event.button === 1 || (event.button === 0 && (event.ctrlKey || event.metaKey || event.shiftKey))
      const target = link?.target || document.querySelector('base[target]')?.target
      const inNew = type === 'click' && /^_blank$/i.test(target) && !link?.hasAttribute('download')
      if (!(elsewhere || inNew) || event.defaultPrevented || !/^https?:/i.test(link?.href)) return
      if (link.isContentEditable) return // the click only sets the caret
      event.preventDefault()
      open(link.href, '_blank')
    })
  }
  const prints = ({ keyCode }) => String.fromCharCode(keyCode) === 'P'
  // After the page, which may print in its own way. The browser would print our own page.
  hear('keydown', (event) => {
    if (event.defaultPrevented || !prints(event) || !(${isBrowserKey})(event)) return
    event.preventDefault()
    if (event.isTrusted) setTimeout(() => print())
  })
  hear('keydown', (event) => {
    if (event.isTrusted) globalThis.pelmoriaTypedAt = performance.now()
    if ((${isBrowserKey})(event) && !prints(event)) event.preventDefault()
    if (!(${isReloadKey})(event)) return
    event.preventDefault()
    if (event.isTrusted) location.reload()
  }, true)
  hear('formdata', ({ target: form }) => {
    if (!/^post$/i.test(form.getAttribute('method'))) return
    globalThis.pelmoriaPostedTo = new URL(form.getAttribute('action') || document.URL, document.baseURI).href
  }, true)
  hear('pointerup', (event) => event.isTrusted && !document.hasFocus() && ${CLICK_BINDING}(''), true)
  ${embedded ? STEP_JS : ''}
  listen()

  if (onTop) {
    ${embedded ? LEAVE_JS : ''}
    let told
    const tellTitle = () => {
      if (told !== document.title) ${TITLE_BINDING}((told = document.title).slice(0, 4096))
    }
    const changes = new MutationObserver(tellTitle)
    const all = { subtree: true, childList: true, characterData: true }
    changes.observe(document, all)
    addEventListener('DOMContentLoaded', () => {
      tellTitle()
      changes.disconnect()
      changes.observe(document.head ?? document, all)
    })
    addEventListener('pageshow', () => {
      told = undefined
      tellTitle()
    })
    if (document.title) tellTitle() // a pop-up that its opener has written already
  }
}`

/**
 * Guards every document that this page or frame gets from now on, and tells of a click that left one without the focus.
 * A pop-up may be on its way already, and takes no script until it has arrived. So it is stopped, and sent there again.
 */
export async function guardSite(
  session: Session,
  {
    embedded,
    popup,
    onUnfocusedClick,
    onStep,
  }: { embedded: boolean; popup: boolean; onUnfocusedClick(): void; onStep(step: 'back' | 'forward'): void },
): Promise<void> {
  let guarded = !popup
  let stopped: { url: string; referrer?: string } | undefined
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === CLICK_BINDING) onUnfocusedClick()
    if (name === STEP_BINDING) onStep(payload === 'back' ? 'back' : 'forward')
  })
  // No script hears of a server's redirect.
  session.on(
    'Fetch.requestPaused',
    ({ requestId, request, responseStatusCode = 0, responseHeaders = [] }) => {
      const location = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value ?? ''
      const redirect = responseStatusCode >= 300 && responseStatusCode < 400
      const next = (redirect && parseUrl(location)?.href) || request.url
      const early = !guarded && request.method === 'GET'
      if (early) stopped = { url: request.url, referrer: request.headers.Referer }
      const answered =
        early || (redirect && !hasWebScheme(next))
          ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
          : session.send('Fetch.continueRequest', { requestId })
      answered.catch(() => {}) // the page went elsewhere meanwhile
    },
  )
  await Promise.all([
    session.send('Fetch.enable', {
      patterns: [
        { resourceType: 'Document', requestStage: 'Response' },
        ...(popup ? [{ resourceType: 'Document', requestStage: 'Request' } as const] : []),
      ],
    }),
    session.send('Runtime.addBinding', { name: TITLE_BINDING, executionContextName: GUARD_WORLD }),
    session.send('Runtime.addBinding', { name: CLICK_BINDING, executionContextName: GUARD_WORLD }),
    session.send('Runtime.addBinding', { name: STEP_BINDING, executionContextName: GUARD_WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: guardJs(embedded),
      worldName: GUARD_WORLD,
      runImmediately: popup,
    }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${refuseScreen})()`,
      runImmediately: popup,
    }),
  ])
  guarded = true
  if (stopped) session.send('Page.navigate', stopped).catch(() => {}) // closed again already
}
