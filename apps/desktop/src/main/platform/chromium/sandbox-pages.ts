import { readFile } from 'node:fs/promises'
import type { DevTools, Session } from './devtools'
import { FrameRequests, type PausedRequest } from './frame-requests'
import { connectionHeaders, MOD_PAGE } from './page-connections'
import { fileOf } from './page-server'

/** This host exists only in our windows, which never look it up on the network. */
export const SANDBOX_ORIGIN = 'https://sandbox.pelmoria.internal'

const HEADERS = {
  'content-type': 'text/html; charset=utf-8',
  // Without these two headers our isolated pages could not show the frame.
  'cross-origin-embedder-policy': 'credentialless',
  'cross-origin-resource-policy': 'cross-origin',
}

/** Serves a window's sandbox pages. They run foreign scripts, so they have an origin of their own. */
export async function serveSandboxPages(devtools: DevTools, session: Session, folder: string): Promise<void> {
  const serve = async (from: Session, { requestId, request }: PausedRequest) =>
    from.send('Fetch.fulfillRequest', {
      requestId,
      ...(await createResponse(folder, new URL(request.url))),
    })
  const refuse = (from: Session, { requestId }: PausedRequest) =>
    from.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })

  const frames = new FrameRequests(devtools, session)
  /**
   * Handles what a frame loads after its first page. A mod may load nothing more, whatever the window's content policy
   * allows. Other sandbox pages are served again when they reload.
   */
  const interceptLaterRequests = async ({ frameId, request: { url } }: PausedRequest) => {
    if (url === SANDBOX_ORIGIN + MOD_PAGE)
      await frames.intercept(frameId, { urlPattern: '*', answer: refuse })
    else if (url.startsWith(SANDBOX_ORIGIN))
      await frames.intercept(frameId, { urlPattern: url, answer: serve })
  }
  session.on('Fetch.requestPaused', (request) => {
    interceptLaterRequests(request)
      .then(() => serve(session, request))
      .catch(() => {}) // the frame is gone
  })
  await session.send('Fetch.enable', {
    patterns: [{ urlPattern: `${SANDBOX_ORIGIN}/*` }],
  })
}

async function createResponse(folder: string, { pathname }: URL) {
  const page = await readPage(folder, pathname)
  if (!page) return { responseCode: 404 }
  const headers = { ...HEADERS, ...connectionHeaders(pathname) }
  const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }))
  return { responseCode: 200, responseHeaders, body: page.toString('base64') }
}

async function readPage(folder: string, pathname: string): Promise<Buffer | undefined> {
  const file = fileOf(folder, pathname)
  return file?.endsWith('.html') ? readFile(file).catch(() => undefined) : undefined
}
