/*
 * Sends a GitHub token to the cloud under the account's access token and returns the linked login
 * and organisations. It makes a single attempt: a 401 is not retried with a refreshed token.
 */
import { text, texts } from '@pelmoria/contract'
import { githubLinkUrl } from './addresses'
import type { CloudConfig } from './config'
import { bearer, bodyFields, type Fetch, jsonPost } from './http'
import type { CloudAuth } from './rest'

/** Links the cloud account to the GitHub login and organisations of a token. */
export const githubLinker =
  (config: CloudConfig, auth: CloudAuth, fetcher: Fetch) =>
  async (token: string): Promise<{ login: string; orgs: string[] }> => {
    const accessToken = await auth.accessToken()
    if (!accessToken) throw new Error('signed_out')
    const response = await fetcher(githubLinkUrl(config), jsonPost({ token }, bearer(accessToken)))
    const { login, orgs, error } = await bodyFields(response)
    if (response.ok && typeof login === 'string') return { login, orgs: texts(orgs) }
    // The cloud's own error word comes first, so callers can tell refusals apart. Without one, a
    // status of 502 gives "github_link_502".
    throw new Error(text(error) ?? `github_link_${response.status}`)
  }
