// GitHub's device authorization flow and its user API, both on one origin.
import { randomBytes } from 'node:crypto'
import { bearerOf, type Fields, Refusal, Traffic } from '../cloud/http'
import { closeServer, listen } from '../listen'

const CLIENT_ID = 'stand-in-client'

interface GithubOptions {
  login?: string
  /** Overrides fields of the reply with the device code. */
  code?: Fields
}

export const startGithub = async ({ login = 'octo-baker', code }: GithubOptions = {}) => {
  const traffic = new Traffic()
  /** The reply to the next poll for each device code. */
  const grants = new Map<unknown, Fields>()
  const tokens = new Set<string>()

  /** Simulates that the person accepts all waiting codes. */
  const allow = (): void => {
    for (const deviceCode of grants.keys()) {
      const token = `gho_${randomBytes(18).toString('hex')}`
      tokens.add(token)
      grants.set(deviceCode, { access_token: token, token_type: 'bearer', scope: 'read:org' })
    }
  }

  const server = traffic.serve({
    'POST /login/device/code': ({ body, headers }) => {
      if (body.client_id !== CLIENT_ID) throw new Refusal(404, { error: 'Not Found' })
      const deviceCode = randomBytes(20).toString('hex')
      grants.set(deviceCode, { error: 'authorization_pending' })
      return {
        device_code: deviceCode,
        user_code: randomBytes(4).toString('hex').toUpperCase().replace(/^.{4}/, '$&-'),
        verification_uri: `http://${headers.host}/login/device`,
        interval: 5,
        expires_in: 900,
        ...code,
      }
    },
    // Opening this page counts as entering the code.
    'GET /login/device': (_, response) => {
      allow()
      response.writeHead(200, { 'content-type': 'text/plain; charset=utf-8' }).end('연결을 허락했어요.')
    },
    'POST /login/oauth/access_token': ({ body }) => {
      if (body.client_id !== CLIENT_ID) return { error: 'incorrect_client_credentials' }
      if (body.grant_type !== 'urn:ietf:params:oauth:grant-type:device_code')
        return { error: 'unsupported_grant_type' }
      return grants.get(body.device_code) ?? { error: 'incorrect_device_code' }
    },
    'GET /user': (request) => {
      if (!tokens.has(bearerOf(request))) throw new Refusal(401, { message: 'Bad credentials' })
      return { login }
    },
  })
  const url = await listen(server)

  return {
    traffic,
    allow,
    /** The value for the engine's `githubOAuth`. */
    settings: { clientId: CLIENT_ID, origins: { web: url, api: url } },
    /** Environment variables that make the application use this server. */
    env: { PELMORIA_GITHUB_CLIENT_ID: CLIENT_ID, PELMORIA_GITHUB_ORIGIN: url },
    close: () => closeServer(server),
  }
}
