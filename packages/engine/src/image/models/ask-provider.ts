import { type Fields, fields } from '@pelmoria/contract'
import { isBlockPage, LINE_BLOCKED } from '../../core'
import type { CallContext } from '../flow/model-adapter'
import { streamOf } from '../flow/stream-of'
import { failure } from '../keys/failure'
import { encodeJson, readJson } from './media-json'
import { MODEL_COPY } from './texts'

interface JsonRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  headers: Record<string, string>
  /** Written as JSON. */
  body?: unknown
}

/**
 * Time limit of a request without a body, such as a status request. The provider answers it at once unless the
 * connection is lost.
 */
const STATUS_MS = 120_000

/** Sends one request to a provider. Redirects are not followed, because the key would be sent along. */
export const send = async (
  url: string,
  { method, headers, body }: JsonRequest,
  { fetch, signal }: CallContext,
): Promise<Response> => {
  const request = { method, redirect: 'manual' } as const
  if (body === undefined) {
    const limited = AbortSignal.any([signal, AbortSignal.timeout(STATUS_MS)])
    return fetch(url, { ...request, headers, signal: limited })
  }
  const json = {
    headers: { ...headers, 'Content-Type': 'application/json' },
    body: streamOf(await encodeJson(body)),
    duplex: 'half',
  } as const
  return fetch(url, { ...request, ...json, signal })
}

/** The body of a provider's response. Throws unless the status is a success. */
export const answerOf = async (provider: string, response: Response, key: string): Promise<Fields> => {
  if (isBlockPage(response)) {
    await response.body?.cancel()
    throw new Error(`${provider}: ${LINE_BLOCKED}`)
  }
  if (!response.ok) throw await failure(provider, response, key)
  try {
    return fields(await readJson(response.body))
  } catch (error) {
    throw error instanceof SyntaxError ? new Error(MODEL_COPY.unreadable(provider)) : error
  }
}

/** Cancels a job. Throws if the provider refuses that. A job that the provider does not know counts as cancelled. */
export const cancelJob = async (
  provider: string,
  url: string,
  request: JsonRequest,
  context: CallContext,
): Promise<void> => {
  const answer = await send(url, request, context)
  if (!answer.ok && answer.status !== 404) throw await failure(provider, answer, context.key)
  await answer.body?.cancel()
}

export const jsonCall = async (
  provider: string,
  url: string,
  request: JsonRequest,
  context: CallContext,
): Promise<Fields> => answerOf(provider, await send(url, request, context), context.key)
