// What all calls of Gmail and Drive have in common.
import { fields, text } from '@pelmoria/contract'
import { GOOGLE_COPY } from './texts'

/** Access to the Google API for one account. */
export interface GoogleApiHandle {
  /** Called before every request. Never returns `refused`, the token that Google has just rejected. */
  token(refused?: string): Promise<string>
  fetch: typeof fetch
}

/** `status` is the HTTP status of Google's answer. It is missing when the error arose on this PC. */
export class GoogleApiError extends Error {
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message)
  }
}

/** Google did not answer. */
export class GoogleUnreachable extends GoogleApiError {}

export const isNotFound = (error: unknown): boolean => error instanceof GoogleApiError && error.status === 404

/** For `catch`: returns null for "not found", and rethrows any other error. */
export const orGone = (error: unknown): null => {
  if (isNotFound(error)) return null
  throw error
}

interface RequestOptions {
  method?: string
  headers?: Record<string, string>
  body?: string | Blob
}

/** The fields of a JSON answer; none when it cannot be parsed. */
export const answerFields = (answer: Response) => answer.json().then(fields, () => fields(null))

export const call = async (
  api: GoogleApiHandle,
  url: string,
  init: RequestOptions = {},
): Promise<Response> => {
  const send = (token: string) =>
    api.fetch(url, { ...init, headers: { ...init.headers, authorization: `Bearer ${token}` } })
  const token = await api.token()
  let answer = await send(token)
  // Google rejects a token early after a change of password or access. The request had no effect then, so it is
  // repeated.
  if (answer.status === 401) answer = await send(await api.token(token))
  if (answer.ok) return answer
  const message = text(fields((await answerFields(answer)).error).message) ?? answer.statusText
  throw new GoogleApiError(`Google ${answer.status}: ${message}`, answer.status)
}

export const json = async <Answer>(
  api: GoogleApiHandle,
  url: string,
  init?: RequestOptions,
): Promise<Answer> => (await call(api, url, init)).json() as Promise<Answer>

/** Options for a POST request with a JSON body. */
export const post = (body: unknown): RequestOptions => ({
  method: 'POST',
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(body),
})

/** An upload request: the metadata as JSON, then the content. */
export const multipart = (
  boundary: string,
  metadata: unknown,
  type: string,
  bytes: Buffer,
): RequestOptions => ({
  method: 'POST',
  headers: { 'content-type': `multipart/related; boundary=${boundary}` },
  body: new Blob([
    `--${boundary}\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n${JSON.stringify(metadata)}\r\n`,
    `--${boundary}\r\nContent-Type: ${type}\r\n\r\n`,
    bytes as Buffer<ArrayBuffer>,
    `\r\n--${boundary}--`,
  ]),
})

/** Encodes an id as one segment of a path. An empty one and dots would address another resource even when encoded. */
export const segment = (id: string): string => {
  if (['', '.', '..'].includes(id)) throw new GoogleApiError(GOOGLE_COPY.badId(id))
  return encodeURIComponent(id)
}

/** A query string with its "?". Parameters without a value are left out; a list repeats its name. */
export const queryOf = (
  parameters: Record<string, string | number | boolean | readonly string[] | undefined>,
): string => {
  const query = new URLSearchParams()
  for (const [name, values] of Object.entries(parameters)) {
    for (const value of [values ?? []].flat()) query.append(name, String(value))
  }
  return `?${query}`
}

export const pageSize = (wanted: number, most: number): number =>
  Math.min(Math.max(Math.trunc(wanted), 1), most)

export const TEXT_MAX = 60_000

/** Shortens a text for an agent, with a note on how much is missing. */
export const cut = (whole: string): string =>
  whole.length <= TEXT_MAX
    ? whole
    : `${whole.slice(0, TEXT_MAX)}\n${GOOGLE_COPY.cutOff(whole.length - TEXT_MAX)}`
