// OAuth 2.0 for installed applications: an authorization code with PKCE, received on a loopback port.
import { createHash, randomBytes } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from '@pelmoria/contract'
import { answerFields, queryOf } from '../google-api'
import { OAUTH_COPY } from '../texts'
import type { OAuthClient } from './oauth-client'
import { type GoogleTokens, tokenCall, tokensFrom } from './tokens'

const AUTH_ENDPOINT = 'https://accounts.google.com/o/oauth2/v2/auth'
const USERINFO_ENDPOINT = 'https://openidconnect.googleapis.com/v1/userinfo'

const SCOPE = 'https://www.googleapis.com/auth/'
const API_SCOPES = [`${SCOPE}gmail.modify`, `${SCOPE}drive.file`]
const GOOGLE_SCOPES = ['openid', 'email', ...API_SCOPES]
/**
 * Maps a requested scope to a broader one that covers it. A scope without an entry, such as
 * gmail.modify, must be granted literally.
 */
const WIDER_SCOPE: Record<string, string> = { [`${SCOPE}drive.file`]: `${SCOPE}drive` }

export interface SignInDeps {
  openUrl(url: string): unknown
  fetch: typeof fetch
  now(): number
  timeoutMs?: number
  /** Ends the wait for the browser. */
  signal?: AbortSignal
}

/**
 * Gets a code through the browser, trades it for tokens, checks the granted scopes and asks for
 * the address. Once the redirect is in, success and failure both call finish, since the browser
 * still waits for its page and the port stays open until then.
 */
export const signIn = async (
  client: OAuthClient,
  deps: SignInDeps,
): Promise<{ tokens: GoogleTokens; email: string }> => {
  const { verifier, challenge } = pkcePair()
  const state = randomBytes(16).toString('base64url')
  const { query, redirectUri, finish } = await awaitRedirect(
    state,
    (uri) => authUrl(client, uri, challenge, state),
    deps,
  )
  try {
    const code = query.get('code')
    if (query.has('error') || !code) throw new Error(redirectError(query.get('error') ?? 'no_code'))
    const form = {
      code,
      code_verifier: verifier,
      redirect_uri: redirectUri,
      grant_type: 'authorization_code',
    }
    const tokens = tokensFrom(await tokenCall(deps.fetch, client, form), deps.now())
    // The person can grant less than was asked, so the token answer decides. An answer without
    // scopes fails the check.
    const granted: unknown[] = tokens.scope.split(/\s+/)
    if (!API_SCOPES.every((scope) => granted.includes(scope) || granted.includes(WIDER_SCOPE[scope]))) {
      throw new Error(OAUTH_COPY.scopes)
    }
    const email = await userEmail(tokens.accessToken, deps.fetch)
    finish(OAUTH_COPY.page.linked)
    return { tokens, email }
  } catch (error) {
    finish(OAUTH_COPY.page.failed)
    throw error
  }
}

/**
 * Google sees the challenge first and gets the verifier with the code. It accepts the code only if
 * the verifier's SHA-256 matches.
 */
const pkcePair = () => {
  const verifier = randomBytes(32).toString('base64url')
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') }
}

/**
 * 'offline' asks for a refresh token, and 'consent' makes Google issue one again for an account
 * that agreed before. Without it tokensFrom could find none and throw.
 */
const authUrl = (client: OAuthClient, redirectUri: string, challenge: string, state: string): string =>
  AUTH_ENDPOINT +
  queryOf({
    client_id: client.clientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: GOOGLE_SCOPES.join(' '),
    code_challenge: challenge,
    code_challenge_method: 'S256',
    state,
    access_type: 'offline',
    prompt: 'consent select_account',
  })

const redirectError = (code: string): string => {
  if (code === 'access_denied') return OAUTH_COPY.denied
  return /org_internal|disallowed|policy/i.test(code)
    ? OAUTH_COPY.adminBlocked
    : `${OAUTH_COPY.denied} (${code})`
}

const userEmail = async (accessToken: string, send: typeof fetch): Promise<string> => {
  const answer = await send(USERINFO_ENDPOINT, { headers: { authorization: `Bearer ${accessToken}` } })
  const email = text((await answerFields(answer)).email)
  if (!answer.ok || !email) throw new Error(OAUTH_COPY.noEmail)
  return email
}

type ResultPage = typeof OAUTH_COPY.page.linked

interface Redirect {
  query: URLSearchParams
  redirectUri: string
  /** Shows the result in the browser, which has been waiting for this reply, and closes the server. */
  finish(page: ResultPage): void
}

/** Opens the consent page and waits for the one redirect that carries `state`. */
const awaitRedirect = (
  state: string,
  consentPage: (redirectUri: string) => string,
  { openUrl, timeoutMs = 300_000, signal }: SignInDeps,
) =>
  new Promise<Redirect>((resolve, reject) => {
    let redirectUri = ''
    let waiting = true
    // The first of redirect, timeout, abort and server error ends the wait; fail then ignores the
    // others. The timeout and the signal therefore do not cover the token calls that follow.
    const stopWaiting = () => {
      waiting = false
      clearTimeout(timer)
      signal?.removeEventListener('abort', onAbort)
    }
    const close = () => server.close().closeAllConnections()
    const fail = (error: unknown) => {
      if (!waiting) return
      stopWaiting()
      close()
      reject(error)
    }
    const onAbort = () => fail(new Error(OAUTH_COPY.stopped))
    const timer = setTimeout(() => fail(new Error(OAUTH_COPY.timeout)), timeoutMs).unref()

    const server = createServer(({ url = '' }, response) => {
      const query = new URLSearchParams(url.startsWith('/?') ? url.slice(2) : '')
      // Only the path '/' is accepted, as other paths leave the query empty. A repeated redirect
      // with the right state gets 400 too, since waiting is already false.
      if (!waiting || query.get('state') !== state) return void response.writeHead(400).end()
      stopWaiting()
      resolve({ query, redirectUri, finish: (page) => sendResultPage(response, page, close) })
    })
    server.on('error', fail)
    server.listen(0, '127.0.0.1', () => {
      // The wait can end before the port opens, as with an aborted signal, and no browser may open
      // then.
      if (!waiting) return close()
      // Port 0 lets the system pick a free port, so the address is known only now. The token
      // request must repeat it exactly.
      redirectUri = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
      Promise.resolve(consentPage(redirectUri)).then(openUrl).catch(fail)
    })
    // Comes last because onAbort uses timer and server, which must be initialised by then. An
    // already aborted signal sends no further event, hence the direct call.
    if (signal?.aborted) onAbort()
    else signal?.addEventListener('abort', onAbort)
  })

const sendResultPage = (response: ServerResponse, { heading, line }: ResultPage, done: () => void): void => {
  // A destroyed response may have sent its 'close' already, and a listener added now would leave
  // the server open.
  if (response.destroyed) return void done() // the person closed the tab
  // Closing has to wait for the reply to end: done cuts all connections and would cut off the
  // page.
  response.once('close', done)
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(
    `<!doctype html><html lang="ko"><meta charset="utf-8"><meta name="color-scheme" content="light dark"><title>pelmoria</title>
<body style="font-family: system-ui, sans-serif; margin: 30vh 24px 0; text-align: center"><h1>${heading}</h1><p>${line}</p></body></html>`,
  )
}
