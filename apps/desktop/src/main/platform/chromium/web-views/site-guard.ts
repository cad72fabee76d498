import { hasWebScheme, isBrowserKey, isReloadKey, parseUrl } from '@pelmoria/contract'
import type { Session } from '../devtools'
import { askBeforeLeaving, guardDocument, reportSteps } from './guard-document.js'
import { refuseScreen } from './refuse-screen.js'

/** The isolated script context of the guard, which the site cannot reach. */
export const GUARD_WORLD = 'pelmoria-guard'
/** Milliseconds since the last key press in a document. Evaluated in the guard's context. */
export const TYPED_AGO_JS = 'performance.now() - (globalThis.pelmoriaTypedAt ?? -1e9)'
/** The address to which a document last sent a POST form. Evaluated in the guard's context. */
export const POSTED_TO_JS = 'globalThis.pelmoriaPostedTo'
export const TITLE_BINDING = 'pelmoriaTitle'
const CLICK_BINDING = 'pelmoriaUnfocusedClick'
const STEP_BINDING = 'pelmoriaStep'
/** The text of the guard's own `confirm` question, by which the process recognises it. */
export const LEAVE_QUESTION = 'pelmoria: leave this page?'
/**
 * Script that asks whether the top document may be left: one entry back (-1) or forward (1), or for a new address, a
 * reload or closing (0).
 */
export const mayLeaveJs = (steps: -1 | 0 | 1): string => `globalThis.pelmoriaMayLeave?.(${steps}) ?? true`

/** Allows frames of the web and of extensions, since the browser shows PDF files in an extension's frame. */
const FRAME_POLICY = ['frame-src', 'object-src']
  .map((kind) => `${kind} http: https: blob: data: chrome-extension:`)
  .join('; ')

const guardJs = (embedded: boolean): string => `(${guardDocument})({
  embedded: ${embedded}, framePolicy: "${FRAME_POLICY}", leaveQuestion: "${LEAVE_QUESTION}",
  isBrowserKey: ${isBrowserKey}, isReloadKey: ${isReloadKey},
  askBeforeLeaving: ${askBeforeLeaving}, reportSteps: ${reportSteps},
  tellTitle: (title) => ${TITLE_BINDING}(title), tellClick: () => ${CLICK_BINDING}(''),
  tellStep: (step) => ${STEP_BINDING}(step)
})`

/**
 * Installs the guard script in every future document of this page or frame. `onUnfocusedClick` reports a click that did
 * not give the document the focus. A pop-up may already be loading its page, and takes no script until that has loaded.
 * So its request is stopped, and the page is loaded again with the guard.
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
  let stoppedRequest: { url: string; referrer?: string } | undefined
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === CLICK_BINDING) onUnfocusedClick()
    if (name === STEP_BINDING) onStep(payload === 'back' ? 'back' : 'forward')
  })
  // Scripts get no event for a server's redirect, so check it here.
  session.on(
    'Fetch.requestPaused',
    ({ requestId, request, responseStatusCode = 0, responseHeaders = [] }) => {
      const location = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value ?? ''
      const redirect = responseStatusCode >= 300 && responseStatusCode < 400
      const next = (redirect && parseUrl(location)?.href) || request.url
      const unguarded = !guarded && request.method === 'GET'
      if (unguarded) stoppedRequest = { url: request.url, referrer: request.headers.Referer }
      const answered =
        unguarded || (redirect && !hasWebScheme(next))
          ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
          : session.send('Fetch.continueRequest', { requestId })
      answered.catch(() => {}) // the page has navigated elsewhere meanwhile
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
  if (stoppedRequest) session.send('Page.navigate', stoppedRequest).catch(() => {}) // the pop-up is already closed
}
