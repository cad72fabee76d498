import http, { type AgentOptions, type IncomingMessage } from 'node:http'
import https from 'node:https'
import { Readable } from 'node:stream'
import { AnswerLost } from '../flow/answer-lost'
import type { ModelFetch } from '../flow/model-adapter'
import { streamOf } from '../flow/stream-of'

/** So often a connection on which a model is thinking shows that it is still there. */
const KEEP_ALIVE_MS = 30_000
const WITHOUT_BODY = [204, 205, 304]

/**
 * The web request function for models. The platform's own gives up when no answer has begun after five minutes, and a
 * slow picture would be paid for and lost. It never follows a redirect: the caller decides what may go to another host.
 */
export const modelFetch: ModelFetch = async (url, init = {}) => {
  const signal = init.signal ?? undefined
  const request = new Request(url, init)
  const body: Uint8Array[] = []
  for await (const piece of request.body ?? []) body.push(piece)
  const length = body.reduce((sum, piece) => sum + piece.length, 0)
  signal?.throwIfAborted()
  const { request: send, Agent, globalAgent } = url.startsWith('https:') ? https : http
  const { options } = globalAgent as { options?: AgentOptions } // among them the proxy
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
      // A kept connection may have been closed just now, and what costs money is not sent twice.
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
  return responseOf(answer, signal) // fails for a status that no response can have
}

/** For development: a stand-in gets the requests to every host. The first part of a path names the host. */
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

/** Whoever gives the body up closes the connection, also before the first piece. */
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
  } catch (error) {
    throw signal?.aborted ? signal.reason : error
  }
}
