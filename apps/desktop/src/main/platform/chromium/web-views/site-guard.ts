import { hasWebScheme, isBrowserKey, isReloadKey, parseUrl } from '@pelmoria/contract'
import type { Session } from '../devtools'
import { askBeforeLeaving, guardDocument, hearSteps } from './guard-document.js'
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

const guardJs = (embedded: boolean): string => `(${guardDocument})({
  embedded: ${embedded}, framePolicy: "${FRAME_POLICY}", leaveQuestion: "${LEAVE_QUESTION}",
  isBrowserKey: ${isBrowserKey}, isReloadKey: ${isReloadKey},
  askBeforeLeaving: ${askBeforeLeaving}, hearSteps: ${hearSteps},
  tellTitle: (title) => ${TITLE_BINDING}(title), tellClick: () => ${CLICK_BINDING}(''),
  tellStep: (step) => ${STEP_BINDING}(step)
})`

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
