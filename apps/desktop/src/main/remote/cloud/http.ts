import { type Fields, fields } from '@pelmoria/contract'
import type { CloudClock } from './cloud-clock'

export type Fetch = typeof fetch

const CLIENT_HEADER = 'x-pelmoria-client'

export const UPDATE_REQUIRED = 426

const REQUEST_MS = 15_000

/**
 * Every cloud request needs this, except the change stream, which has a limit of its own: a refresh or poll that hangs
 * would block all that wait for it.
 */
export const timeLimit = (): AbortSignal => AbortSignal.timeout(REQUEST_MS)

export const bearer = (token: string) => ({ authorization: `Bearer ${token}` })

export const jsonPost = (body: object, headers: Record<string, string> = {}): RequestInit => ({
  method: 'POST',
  headers: { ...headers, 'content-type': 'application/json' },
  body: JSON.stringify(body),
  signal: timeLimit(),
})

/** Parses the response's JSON. Invalid JSON counts as an empty record. */
export const bodyFields = (response: Response): Promise<Fields> => response.json().then(fields, () => ({}))

/** Closes the connection of a response whose body is not needed. */
export const discard = (response: Response): void => {
  response.body?.cancel().catch(() => {}) // it is already closed
}

/** The value of the client header. The cloud accepts only plain version numbers; undefined for any other version. */
export const clientHeaderValue = (platform: string, version: string): string | undefined =>
  /^\d{1,4}\.\d{1,4}\.\d{1,6}$/.test(version) ? `${platform}/${version}` : undefined

const isWithinOrigin = (address: string, origin: string): boolean =>
  address === origin || address.startsWith(`${origin}/`)

interface ClientFetchOptions {
  apiUrl: string
  client: string | undefined
  fetch?: Fetch
  onUpdateRequired?(): void
  clock?: Pick<CloudClock, 'syncWith'>
}

/**
 * Wraps `fetch`: requests to the cloud's API get the client header, and a response that requires a newer version is
 * reported.
 */
export const clientFetch = ({
  apiUrl,
  client,
  fetch: send = fetch,
  onUpdateRequired,
  clock,
}: ClientFetchOptions): Fetch => {
  const { origin } = new URL(apiUrl)
  return async (input, init) => {
    const request = input instanceof Request ? input : undefined
    if (!isWithinOrigin(request?.url ?? String(input), origin)) return send(input, init)
    const headers = new Headers(init?.headers ?? request?.headers)
    if (client) headers.set(CLIENT_HEADER, client)
    const askedAt = Date.now()
    const response = await send(input, { ...init, headers })
    clock?.syncWith(response, askedAt)
    if (response.status === UPDATE_REQUIRED) onUpdateRequired?.()
    return response
  }
}
