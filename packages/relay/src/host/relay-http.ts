// The two HTTP requests before a control connection: a token from the cloud, then a relay server for this host.
import { parseJson } from '@pelmoria/contract'
import type { ZodType } from 'zod'
import { isAllowedOrigin } from '../origin'
import { type Assignment, AssignmentResponse, type RelayToken, RelayTokenResponse } from '../wire'
import type { HostKeys } from './host-keys'

const TIME_LIMIT_MS = 15_000
/**
 * Stands in for the status when the answer was successful but its body does not fit the schema.
 */
const BAD_ANSWER = 502

/**
 * The message joins operation and status, for example `relay_assign_503`, and is what the host's
 * log shows.
 */
class HttpError extends Error {
  readonly status: number

  constructor(status: number, operation: string) {
    super(`${operation}_${status}`)
    this.status = status
  }
}

interface Post<T> {
  url: string
  bearer: string
  body: object
  schema: ZodType<T>
  fetch: typeof fetch | undefined
}

/**
 * Resolves only with a body that passed the schema. A status outside 200 to 299 and a malformed
 * body both throw HttpError, while a network failure or timeout rejects with the error of `fetch`
 * itself.
 */
const post = async <T>(
  operation: string,
  { url, bearer, body, schema, fetch: send = fetch }: Post<T>,
): Promise<T> => {
  // The signal covers reading the body too, so a server that sends headers and then stalls is also
  // given up after 15 seconds.
  const response = await send(url, {
    method: 'POST',
    headers: { authorization: `Bearer ${bearer}`, 'content-type': 'application/json' },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(TIME_LIMIT_MS),
  })
  const text = await response.text()
  if (!response.ok) throw new HttpError(response.status, operation)
  const answer = schema.safeParse(parseJson(text))
  if (!answer.success) throw new HttpError(BAD_ANSWER, operation)
  return answer.data
}

/**
 * The relay token is issued for this host's id and public key, so the keys must be loaded before
 * the first request.
 */
export const exchangeRelayToken = (options: {
  authUrl: string
  accessToken: string
  keys: Pick<HostKeys, 'relayHostId' | 'publicKeyB64'>
  fetch?: typeof fetch | undefined
}): Promise<RelayToken> =>
  post('relay_token', {
    url: `${options.authUrl}/v1/desktop/auth/relay-token`,
    bearer: options.accessToken,
    body: {
      relayHostId: options.keys.relayHostId,
      hostPublicKeyB64: options.keys.publicKeyB64,
      organizationId: '',
    },
    schema: RelayTokenResponse,
    fetch: options.fetch,
  })

/** Accepts only the configured relay as the assigned one, so that the token is sent nowhere else. */
export const requestAssignment = (
  relayJwt: string,
  host: { relayOrigin: string; keys: HostKeys; fetch?: typeof fetch | undefined },
): Promise<Assignment> =>
  post('relay_assign', {
    url: `${host.relayOrigin}/v1/assign`,
    bearer: relayJwt,
    body: { v: 1, relayHostId: host.keys.relayHostId },
    schema: AssignmentResponse.refine(
      ({ cellUrl }) => isAllowedOrigin(cellUrl) && cellUrl === host.relayOrigin,
    ),
    fetch: host.fetch,
  })
