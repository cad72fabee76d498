/*
 * Serves a sign-in as HTTP routes that share the cloud's accounts and settings. An authorize
 * request issues a code bound to an email and a challenge, then redirects the browser to the
 * caller's callback. The session route trades that code and its verifier for tokens, which the
 * refresh route can renew. The codes belong to one call of the factory, so two clouds do not
 * accept each other's codes.
 */
import { randomUUID } from 'node:crypto'
import { bearerOf, Refusal, type Routes, redirect } from './http'
import type { CloudState } from './state'
import { hashOf, Tokens } from './tokens'

export const AUTH = '/functions/v1/pelmoria-auth/v1/desktop/auth'

/** The sign-in service: authorization code with PKCE, refresh, and the relay's token. */
export const authRoutes = ({ settings, accounts, relayTokens }: CloudState): Routes => {
  const codes = new Tokens<{ email: string; challenge: string | null }>()

  const sessionAnswer = (email: string) => {
    const { userId, accessToken, refreshToken, expiresAt } = accounts.session(email)
    return { accessToken, refreshToken, expiresAt, cloud: { userId, email } }
  }

  return {
    [`GET ${AUTH}/authorize`]: ({ query, headers }, response) => {
      const email = query.get('login_hint') ?? settings.signsIn
      // Without a `redirect_uri` the URL constructor throws, and the route runner answers with
      // status 500.
      const callback = new URL(query.get('redirect_uri') ?? '')
      callback.searchParams.set('code', codes.issue({ email, challenge: query.get('code_challenge') }).token)
      callback.searchParams.set('state', query.get('state') ?? '')
      const page = new URLSearchParams({
        provider: 'google',
        code_challenge: randomUUID(),
        redirect_to: callback.href,
      })
      // With `handOff` the browser makes one more hop on this same host, and the route below sends
      // it on to `redirect_to`. The final callback is the same either way.
      redirect(response, settings.handOff ? `http://${headers.host}/auth/v1/authorize?${page}` : callback)
    },
    'GET /auth/v1/authorize': ({ query }, response) => redirect(response, query.get('redirect_to') ?? ''),
    // The web app, which can forward a sign-in to the application.
    'GET /': ({ query }, response) => {
      const page = query.get('desktop_login')
      if (!page) throw new Refusal(404)
      redirect(response, page)
    },

    [`POST ${AUTH}/session`]: ({ body }) => {
      const grant = codes.redeem(body.code)
      // Without a grant the left side is undefined, which differs from any hash, so this one
      // comparison also refuses an unknown code.
      if (grant?.challenge !== hashOf(String(body.codeVerifier)))
        throw new Refusal(400, { error: 'invalid_grant' })
      return sessionAnswer(grant.email)
    },
    [`POST ${AUTH}/refresh`]: ({ body }) => {
      const user = accounts.refreshTokens.redeem(body.refreshToken)
      if (!user) throw new Refusal(401, { error: 'invalid_grant' })
      return sessionAnswer(user.email)
    },
    // `void` discards the redeemed value, so the reply is a 204.
    [`POST ${AUTH}/logout`]: (request) => void accounts.accessTokens.redeem(bearerOf(request)),

    [`POST ${AUTH}/relay-token`]: (request) => {
      const grant = {
        userId: accounts.caller(request).userId,
        relayHostId: String(request.body.relayHostId),
        hostPublicKeyB64: String(request.body.hostPublicKeyB64),
      }
      const { token, expiresAt } = relayTokens.issue(grant, settings.relayTokenLifeMs)
      // Shifts just the reported expiry; the grant is issued with the unshifted lifetime.
      return { relayToken: token, expiresAt: expiresAt + settings.clockShiftMs }
    },
  }
}
