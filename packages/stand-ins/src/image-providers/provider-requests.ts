import { type Fields, fields, parseJson } from '@pelmoria/contract'

/** A request that the stand-in received. */
export interface ProviderRequest {
  method: string
  url: URL
  headers: Headers
  /** The parsed JSON body; empty for other types. */
  body: Fields
  form?: FormData
  /** The API key, from whichever header contains it. */
  key: string
}

export const readRequest = async (request: Request): Promise<ProviderRequest> => {
  const { method, headers } = request
  const isForm = headers.get('content-type')?.startsWith('multipart/form-data')
  const form = isForm ? await request.formData() : undefined
  const body = form ? {} : fields(parseJson(await request.text()))
  const key = headers.get('x-goog-api-key') ?? headers.get('authorization')?.replace(/^\w+ /, '') ?? ''
  return { method, url: new URL(request.url), headers, body, form, key }
}

/** Thrown to reply with this status. */
export class Refused extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** The handler of a method and path. The groups of the path's pattern are further arguments. */
export type Route = [
  method: string,
  path: RegExp,
  answer: (request: ProviderRequest, ...parts: string[]) => Promise<Fields> | Fields,
]

export const bytesOfDataUri = (uri: unknown): Buffer | undefined =>
  typeof uri === 'string' ? Buffer.from(uri.slice(uri.indexOf(',') + 1), 'base64') : undefined
