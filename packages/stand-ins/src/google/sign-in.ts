import { createHash } from 'node:crypto'
import { bearerOf, type Fields, Refusal, type Request, type Routes, redirect } from '../cloud/http'
import { hashOf, Tokens } from '../cloud/tokens'
import { refuse } from './errors'

/** The person's choices on the consent page. */
export interface Consent {
  /** The chosen account. */
  email: string
  /** The granted scopes; by default all requested ones. */
  scopes?: string[]
  /** Makes the redirect return this error instead of a code. */
  error?: string
}

interface Grant {
  email: string
  scope: string
}

/** Google's sign-in for installed applications, and the tokens that it issued. */
export class SignIn {
  private readonly codes = new Tokens<Grant & { challenge: unknown; redirectUri: string }>()
  private readonly refreshTokens = new Tokens<Grant>()
  private readonly accessTokens = new Tokens<Grant>('access-')

  constructor(private readonly consent: () => Consent) {}

  /** Issues an access token without a sign-in. */
  tokenFor(email: string, scope = ''): string {
    return this.accessTokens.issue({ email, scope }).token
  }

  /** Issues a refresh token without a sign-in. */
  refreshTokenFor(email: string, scope = ''): string {
    return this.refreshTokens.issue({ email, scope }).token
  }

  /** Refuses the account's refresh tokens from now on. Its access tokens stay valid. */
  refuseRefresh(email: string): void {
    this.refreshTokens.revoke((grant) => grant.email === email)
  }

  emailOf = (request: Request): string =>
    this.accessTokens.get(bearerOf(request))?.email ??
    refuse(401, 'Request had invalid authentication credentials.')

  readonly routes: Routes = {
    'GET /o/oauth2/v2/auth': ({ query }, response) => {
      const { email, scopes, error } = this.consent()
      const redirectUri = query.get('redirect_uri') ?? ''
      const scope = scopes?.join(' ') ?? query.get('scope') ?? ''
      const code = this.codes.issue({
        email,
        scope,
        redirectUri,
        challenge: query.get('code_challenge'),
      }).token
      const answer = new URLSearchParams({
        state: query.get('state') ?? '',
        ...(error ? { error } : { code, scope }),
      })
      redirect(response, `${redirectUri}?${answer}`)
    },
    'POST /token': ({ body }) => {
      const byCode = body.grant_type === 'authorization_code'
      const grant = byCode ? this.redeemCode(body) : this.refreshTokens.get(body.refresh_token)
      if (!grant) throw new Refusal(400, { error: 'invalid_grant' })
      const { email, scope } = grant
      const answer = {
        access_token: this.tokenFor(email, scope),
        expires_in: 3599,
        scope,
        token_type: 'Bearer',
      }
      return byCode ? { ...answer, refresh_token: this.refreshTokenFor(email, scope) } : answer
    },
    'GET /v1/userinfo': (request) => {
      const email = this.emailOf(request)
      return {
        sub: createHash('sha256').update(email).digest('hex').slice(0, 21),
        email,
        email_verified: true,
      }
    },
  }

  private redeemCode({
    code,
    code_verifier: verifier,
    redirect_uri: redirectUri,
  }: Fields): Grant | undefined {
    const grant = this.codes.redeem(code)
    const isValid = grant?.redirectUri === redirectUri && grant?.challenge === hashOf(String(verifier))
    return isValid ? grant : undefined
  }
}
