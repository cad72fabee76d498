import type { LoginToken } from './login-token'

/** Sent with every request for a subscription login. */
const BETA = 'oauth-2025-04-20'

interface ApiRequest {
  timeout: number
  headers?: Record<string, string>
  /** Sent as JSON, which makes the request a POST. */
  body?: object
}

/** The AI vendor's API, called with the token of a login. */
export class LoginApi {
  constructor(private readonly address: string) {}

  async request(token: string, path: string, { timeout, headers, body }: ApiRequest): Promise<Response> {
    // Check first: the error that `fetch` throws for an invalid header contains the token.
    if (!/^[!-~]+$/.test(token)) throw new Error('malformed token')
    return fetch(this.address.replace(/\/+$/, '') + path, {
      signal: AbortSignal.timeout(timeout),
      headers: {
        Authorization: `Bearer ${token}`,
        'anthropic-beta': BETA,
        ...headers,
        ...(body && { 'Content-Type': 'application/json' }),
      },
      ...(body && { method: 'POST', body: JSON.stringify(body) }),
    })
  }
}

/** The error text, without the token that the vendor's answer may contain. */
export const failureText = (error: unknown, login: LoginToken | null): string => {
  const said = error instanceof Error ? error.message : String(error)
  return login ? said.replaceAll(login.token, '<token>') : said
}
