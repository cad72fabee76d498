/*
 * Receives the answer to a browser sign-in on a short-lived local HTTP server. `waitForCode`
 * starts the server, hands its address to `open` and waits for a request to the callback path.
 * That request, a timeout, a failure or an abort during the wait settles the promise and stops the
 * server. The page sent back tells the person how it went.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { REMOTE_COPY } from '../texts'
import { AuthError } from './auth-error'

export const CALLBACK_PATH = '/auth/callback'
const SIGN_IN_TIMEOUT_MS = 5 * 60_000

const messagePage = (line: string) =>
  `<!doctype html><html lang="ko"><meta charset="utf-8"><meta name="color-scheme" content="light dark"><title>pelmoria</title><p style="margin-top:40vh;text-align:center;font:16px system-ui,sans-serif">${line}</p></html>`

export const DONE_PAGE = messagePage(REMOTE_COPY.signInDone)
export const FAILED_PAGE = messagePage(REMOTE_COPY.signInFailed)

interface CallbackOptions {
  state: string
  signal: AbortSignal
  /** Opens the browser. Called once the server listens; if it fails, so does the sign-in. */
  open(redirectUri: string): Promise<unknown>
}

/** Listens on the loopback address until the browser returns from the sign-in. Resolves with the authorization code. */
export const waitForCode = ({ state, signal, open }: CallbackOptions): Promise<string> =>
  new Promise((resolve, reject) => {
    // Closing takes no new connections but lets the current answer finish, so the browser still
    // gets its page.
    const stopListening = () => {
      clearTimeout(timer)
      server.close()
    }
    const fail = (error: unknown) => {
      stopListening()
      reject(error)
    }

    const server = createServer((request, response) => {
      const [path, ...rest] = (request.url ?? '').split('?')
      if (path !== CALLBACK_PATH) return void response.writeHead(404, { connection: 'close' }).end()
      const query = new URLSearchParams(rest.join('?'))
      // Falsy unless the state matches and a non-empty code came with it.
      const code = query.get('state') === state && query.get('code')
      response
        .writeHead(code ? 200 : 400, { 'content-type': 'text/html; charset=utf-8', connection: 'close' })
        .end(code ? DONE_PAGE : FAILED_PAGE)
      // An `error` parameter counts as a cancelled sign-in, any other unusable answer as a
      // mismatch.
      if (!code) return fail(new AuthError(query.get('error') ? 'cancelled' : 'state_mismatch'))
      stopListening()
      resolve(code)
    })
    const timer = setTimeout(() => fail(new AuthError('timeout')), SIGN_IN_TIMEOUT_MS)
    signal.addEventListener('abort', () => fail(new AuthError('cancelled')))

    // Port 0 lets the system choose a free port, which is known only once the server listens.
    server.on('error', fail).listen(0, '127.0.0.1', () => {
      if (signal.aborted) return stopListening()
      const { port } = server.address() as AddressInfo
      open(`http://127.0.0.1:${port}${CALLBACK_PATH}`).catch(fail)
    })
  })
