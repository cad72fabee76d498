import { Refusal, type Routes } from './http'
import type { CloudState } from './state'

/** The one GitHub token that the link function refuses. */
export const INVALID_GITHUB_TOKEN = 'invalid-github-token'

export const apiRoutes = ({ accounts, changes }: CloudState): Routes => ({
  'GET /v1/config': (request) => {
    accounts.caller(request)
    return { firebase: null, rooms: { directText: false, files: false } }
  },
  'GET /v1/changes': (request, response) => changes.subscribe(accounts.caller(request).userId, response),
  'POST /functions/v1/network-proof/v1/network/proof': (request) => ({
    proof: `proof.${accounts.caller(request).userId}.${request.body.endpoint}`,
  }),
  'POST /functions/v1/next-github-link/v1/github/link': (request) => {
    const { email } = accounts.caller(request)
    if (Object.values(request.body).includes(INVALID_GITHUB_TOKEN)) {
      throw new Refusal(400, { error: 'github_token_invalid' })
    }
    return { login: email.split('@')[0], orgs: [] }
  },
})
