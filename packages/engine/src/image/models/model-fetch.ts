import http, { type AgentOptions, type IncomingMessage } from 'node:http'
import https from 'node:https'
import { Readable } from 'node:stream'
import { AnswerLost } from '../flow/answer-lost'
import type { ModelFetch } from '../flow/model-adapter'
import { streamOf } from '../flow/stream-of'

/** Interval of TCP keep-alive packets while a model is working. */
const KEEP_ALIVE_MS = 30_000
const WITHOUT_BODY = [204, 205, 304]

/**
 * `fetch` for models. Node's own gives up after five minutes without a response, so a slow picture would be paid for
 * and lost. Redirects are returned, because the caller decides what another host may get.
 */
export const modelFetch: ModelFetch = async (url, init = {}) => {
  const signal = init.signal ?? undefined
  const request = new Request(url, init)
  const body: Uint8Array[] = []
  for await (const piece of request.body ?? []) body.push(piece)
  const length = body.reduce((sum, piece) => sum + piece.length, 0)
  signal?.throwIfAborted()
  const { request: send, Agent, globalAgent } = url.startsWith('https:') ? https : http
  const { options } = globalAgent as { options?: AgentOptions } // these include the proxy
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const outgoing = send(url, {
      method: request.method,
      headers: {
        accept: '*/*',
        'user-agent': 'pelmoria',
        ...Object.fromEntries(request.headers),
        // Some services refuse a body of unknown length.
        ...(request.body && { 'content-length': length }),
      },
      // No connection reuse: a reused one may just have been closed, and a paid request must not be repeated.
      agent: new Agent({ ...options, timeout: undefined, keepAlive: false }),
      signal,
    })
    outgoing.setSocketKeepAlive(true, KEEP_ALIVE_MS)
    outgoing.on('error', (cause) => {
      const isSent = outgoing.writableFinished
      const failure = isSent ? new AnswerLost(cause) : new TypeError('fetch failed', { cause })
      reject(signal?.aborted ? signal.reason : failure)
    })
    outgoing.on('response', resolve)
    Readable.from(body).pipe(outgoing)
  })
  return responseOf(answer, signal) // throws for a status that `Response` does not accept
}

/** For development: sends all requests to a stand-in. The first segment of the path names the original host. */
export const fetchThrough =
  (origin: string): ModelFetch =>
  (url, init) =>
    modelFetch(url.replace(/^https:\//, origin), init)

const responseOf = (incoming: IncomingMessage, signal?: AbortSignal): Response => {
  const status = incoming.statusCode ?? 0
  const headers = new Headers()
  for (const [name, values = []] of Object.entries(incoming.headersDistinct)) {
    for (const value of values) headers.append(name, value)
  }
  const empty = WITHOUT_BODY.includes(status)
  if (empty) incoming.resume()
  return new Response(empty ? null : streamOf(bodyOf(incoming, signal)), { status, headers })
}

/** Closes the connection when the reader stops, even before the first chunk. */
const bodyOf = (incoming: IncomingMessage, signal?: AbortSignal): AsyncIterable<Uint8Array> => {
  const pieces = piecesOf(incoming, signal)
  return {
    [Symbol.asyncIterator]: () => ({
      next: () => pieces.next(),
      async return() {
        incoming.destroy()
        return { done: true, value: undefined }
      },
    }),
  }
}

async function* piecesOf(incoming: IncomingMessage, signal?: AbortSignal): AsyncGenerator<Uint8Array> {
  try {
    yield* incoming
  } catch (cause) {
    // A refusal costs nothing, whether or not its text arrives.
    const failure = Number(incoming.statusCode) < 400 ? new AnswerLost(cause) : cause
    throw signal?.aborted ? signal.reason : failure
  }
}
