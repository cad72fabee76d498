import { text } from '@pelmoria/contract'
import { REMOTE_COPY } from '../texts'
import type { CloudConfig } from './config'
import { bearer, bodyFields, discard, type Fetch, jsonPost, timeLimit } from './http'

/** The database schema that holds the application's tables and functions. */
const SCHEMA = 'next'

export class RpcError extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** The database's error code. */
    readonly code?: string,
  ) {
    super(message)
  }
}

/** Calls a database function. Resolves with undefined if the response has no content. */
export type CloudRpc = (fn: string, args: object) => Promise<unknown>

export interface CloudAuth {
  readonly userId: string | null
  accessToken(): Promise<string | null>
  refresh(): Promise<{ accessToken: string } | null>
}

type RestConfig = Pick<CloudConfig, 'apiUrl' | 'publishableKey'>

export const nextRpc =
  ({ apiUrl, publishableKey }: RestConfig, auth: CloudAuth, fetcher: Fetch = fetch): CloudRpc =>
  async (fn, args) => {
    const response = await authorized(auth, 'rpc', (token) =>
      fetcher(
        `${apiUrl}/rest/v1/rpc/${fn}`,
        jsonPost(args, { apikey: publishableKey, ...bearer(token), 'content-profile': SCHEMA }),
      ),
    )
    return response.status === 204 ? undefined : response.json()
  }

/** Reads all rows that the account may read from a table of the schema "next". */
export const nextSelect =
  ({ apiUrl, publishableKey }: RestConfig, auth: CloudAuth, fetcher: Fetch = fetch) =>
  async <Row>(table: string, columns: string): Promise<Row[]> => {
    const select = encodeURIComponent(columns.replace(/\s/g, ''))
    const response = await authorized(auth, 'select', (token) =>
      fetcher(`${apiUrl}/rest/v1/${encodeURIComponent(table)}?select=${select}`, {
        headers: { apikey: publishableKey, ...bearer(token), 'accept-profile': SCHEMA },
        signal: timeLimit(),
      }),
    )
    const rows: unknown = await response.json()
    return Array.isArray(rows) ? rows : []
  }

/** Like `sendWithToken`, but throws unless the response is successful. */
const authorized = async (
  auth: CloudAuth,
  operation: string,
  send: (token: string) => Promise<Response>,
): Promise<Response> => {
  const response = await sendWithToken(auth, send, REMOTE_COPY.unreachable)
  if (response.ok) return response
  const { code, message } = await bodyFields(response)
  throw new RpcError(text(message) ?? `${operation}_${response.status}`, response.status, text(code))
}

/** Sends with the access token. After a 401, retries once with a new token. Without a token, throws `noToken`. */
export const sendWithToken = async (
  auth: CloudAuth,
  send: (token: string) => Promise<Response>,
  noToken = 'signed_out',
): Promise<Response> => {
  const { userId } = auth
  const sendWith = (token: string | null | undefined) => {
    // The account may have changed: never send one account's request with the token of another.
    if (userId === null || auth.userId !== userId) throw new RpcError('signed_out', 401)
    if (!token) throw new RpcError(noToken, 503)
    return send(token)
  }

  const response = await sendWith(await auth.accessToken())
  if (response.status !== 401) return response
  discard(response)
  return sendWith((await auth.refresh())?.accessToken)
}
