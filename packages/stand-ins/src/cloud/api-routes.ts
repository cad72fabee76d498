import { Refusal, type Routes } from './http'
import type { CloudState } from './state'

/** The only GitHub token that linking an account refuses. */
export const INVALID_GITHUB_TOKEN = 'invalid-github-token'

export const apiRoutes = ({ settings, accounts, changes, rooms }: CloudState): Routes => ({
  'GET /v1/changes': (request, response) => changes.subscribe(accounts.caller(request).userId, response),
  'POST /functions/v1/network-proof/v1/network/proof': (request) => {
    // The proof has the format of a JSON Web Signature, since the team network's daemon reads the account from it.
    const claims = { sub: accounts.caller(request).userId, endpoint: request.body.endpoint }
    const parts = ['{"alg":"none"}', JSON.stringify(claims), '']
    return { proof: parts.map((part) => Buffer.from(part).toString('base64url')).join('.') }
  },
  'POST /functions/v1/next-github-link/v1/github/link': (request) => {
    const { userId, email } = accounts.caller(request)
    if (Object.values(request.body).includes(INVALID_GITHUB_TOKEN)) {
      throw new Refusal(400, { error: 'github_token_invalid' })
    }
    const link = { login: email.replace(/@.*/, ''), orgs: settings.githubOrgs[email] ?? [] }
    rooms.github.set(userId, link)
    return link
  },
})
