/*
 * Talks to Google's token endpoint for both grants, the code of a sign-in and the refresh token of
 * a linked account. Both pass through tokenCall, which turns refusals into errors, and then
 * tokensFrom, which builds the record that the store seals. The caller passes the time in, in
 * milliseconds.
 */
import { type Fields, finite, text } from '@pelmoria/contract'
import { answerFields } from '../google-api'
import { OAUTH_COPY } from '../texts'
import type { OAuthClient } from './oauth-client'

const TOKEN_ENDPOINT = 'https://oauth2.googleapis.com/token'

/** The message of the error that is thrown when Google no longer accepts the refresh token or the client. */
export const REAUTH = 'google_reauth'

export interface GoogleTokens {
  accessToken: string
  refreshToken: string
  /** A minute before the real expiry. */
  expiresAt: number
  /** The granted scopes, separated by blanks. */
  scope: string
}

export const tokenCall = async (
  send: typeof fetch,
  client: OAuthClient,
  form: Record<string, string>,
): Promise<Fields> => {
  const response = await send(TOKEN_ENDPOINT, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ client_id: client.clientId, client_secret: client.clientSecret, ...form }),
  })
  const answer = await answerFields(response)
  if (response.ok) return answer
  const code = text(answer.error) ?? String(response.status)
  // Repeating the request does not help against these, so they share one message, which the
  // store's refresh turns into SignedOut.
  if (['invalid_grant', 'invalid_client', 'unauthorized_client'].includes(code)) throw new Error(REAUTH)
  throw new Error(
    /admin_policy|org_internal/.test(code) ? OAUTH_COPY.adminBlocked : OAUTH_COPY.tokenFailed(code),
  )
}

export const tokensFrom = (answer: Fields, now: number, oldRefresh?: string): GoogleTokens => {
  // A refresh answer may bring no new refresh token, so the old one is kept. A first sign-in has
  // none to fall back on and fails.
  const refreshToken = text(answer.refresh_token) ?? oldRefresh
  if (!refreshToken) throw new Error(OAUTH_COPY.noRefresh)
  // With now at 1000 and expires_in at 3600, expiresAt is 1000 + 3540 * 1000 = 3,541,000.
  return {
    accessToken: text(answer.access_token) ?? '',
    refreshToken,
    expiresAt: now + ((finite(answer.expires_in) ?? 3600) - 60) * 1000,
    scope: text(answer.scope) ?? '',
  }
}

export const refreshTokens = async (
  client: OAuthClient,
  { refreshToken }: GoogleTokens,
  send: typeof fetch,
  now: number,
): Promise<GoogleTokens> => {
  const answer = await tokenCall(send, client, { refresh_token: refreshToken, grant_type: 'refresh_token' })
  return tokensFrom(answer, now, refreshToken)
}
