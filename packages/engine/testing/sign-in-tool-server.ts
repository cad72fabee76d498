/*
 * Plays the sign-in service and the protected tool server on one origin. The metadata leads a
 * client to register, authorize and exchange a code for a token, and only a POST to /mcp with that
 * token reaches the tools. No state is kept between these steps.
 */
import { json } from 'node:stream/consumers'
import { uiMcpFor } from '../src/tool-servers'
import { serveMessage } from '../src/tool-servers/serve-message'
import { serve } from './serve'

const TOKEN = 'Bearer signed-in'

/** A tool server on the loopback address that requires a sign-in. Its sign-in page asks no question. */
export const startSignInToolServer = async (): Promise<string> => {
  const origin = await serve(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', origin)
    const answer = (body: object, status = 200) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
    // A token request is form-encoded in OAuth, so parsing it as JSON would throw. Other POST
    // bodies are read here once, as a stream can't be read again, and are passed on parsed.
    const sent = request.method === 'POST' && pathname !== '/token' ? await json(request) : {}

    if (pathname === '/.well-known/oauth-authorization-server') {
      answer({
        issuer: origin,
        authorization_endpoint: `${origin}/authorize`,
        token_endpoint: `${origin}/token`,
        registration_endpoint: `${origin}/register`,
        response_types_supported: ['code'],
        code_challenge_methods_supported: ['S256'],
      })
    } else if (pathname === '/register') {
      answer({ ...(sent as object), client_id: 'agent' }, 201)
    } else if (pathname === '/authorize') {
      const back = `${searchParams.get('redirect_uri')}?code=1&state=${searchParams.get('state')}`
      response.writeHead(302, { location: back }).end()
    } else if (pathname === '/token') {
      // The constant is the whole header value, so "Bearer signed-in" hands out "signed-in".
      answer({ access_token: TOKEN.split(' ')[1], token_type: 'Bearer' })
    } else if (pathname !== '/mcp' || request.method !== 'POST') {
      answer({}, 404)
    } else if (request.headers.authorization !== TOKEN) {
      answer({}, 401)
    } else {
      await serveMessage(await uiMcpFor(() => {}), request, response, sent as object)
    }
  })
  return `${origin}/mcp`
}
