import { json } from 'node:stream/consumers'
import { LoginApi } from '../src/accounts'
import { serve } from './serve'

interface LoginRequest {
  token: string
  /** Method and path, such as "GET /api/oauth/usage". */
  what: string
  headers: NodeJS.Dict<string | string[]>
  body: unknown
}

/** The service's reply: JSON, or an HTTP error status. */
type Reply = (request: LoginRequest) => object | number

/** Each token belongs to an account that is named after it. */
const profileOf = (token: string) => ({
  account: { uuid: `uuid-${token}`, email: `${token}@example.com`, display_name: token },
  organization: { uuid: '0123456789abcdef0123456789abcdef0123', name: 'Home' },
})

/**
 * A stand-in for the vendor's login service, on the loopback address. It knows the account of each token; `reply`
 * answers everything else.
 */
export const startLoginService = async (reply: Reply = () => 404) => {
  const requests: LoginRequest[] = []
  const url = await serve(async (request, response) => {
    const { method, url, headers } = request
    const token = headers.authorization?.replace('Bearer ', '') ?? ''
    const body = method === 'POST' ? await json(request) : null
    const asked = { token, what: `${method} ${url}`, headers, body }
    requests.push(asked)
    const answer = asked.what === 'GET /api/oauth/profile' ? profileOf(token) : reply(asked)
    if (typeof answer === 'number') response.writeHead(answer).end()
    else response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(answer))
  })
  return { url, api: new LoginApi(url), requests }
}
