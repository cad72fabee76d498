import { json } from 'node:stream/consumers'
import { LoginApi } from '../src/accounts'
import { serve } from './serve'

interface LoginRequest {
  token: string
  /** Method and address, such as "GET /api/oauth/usage". */
  what: string
  headers: NodeJS.Dict<string | string[]>
  body: unknown
}

/** What the service says: a JSON answer, or the HTTP status with which the request fails. */
type Reply = (request: LoginRequest) => object | number

/** Every token belongs to somebody of its name. */
const profileOf = (token: string) => ({
  account: { uuid: `uuid-${token}`, email: `${token}@example.com`, display_name: token },
  organization: { uuid: '0123456789abcdef0123456789abcdef0123', name: 'Home' },
})

/** The vendor's service for logins, on the loopback address. It knows whose a token is, the rest is the test's. */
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
