import type { IncomingMessage } from 'node:http'
import { type Fields, isRecord } from '@pelmoria/contract'
import { bounded, TimedOut } from '../core'
import { Refusal, RPC_INVALID_REQUEST, RPC_PARSE_ERROR, rpcError } from './refusal'

const BODY_MAX = 4_000_000
const PARSE_ERROR = rpcError(RPC_PARSE_ERROR, 'Parse error')

const invalidRequest = (message: string) => rpcError(RPC_INVALID_REQUEST, message)

/** Reads the single JSON-RPC message of a request, within the time limit. */
export const readMessage = async (request: IncomingMessage, limitMs: number): Promise<Fields> => {
  try {
    return parseMessage(await bounded(readBody(request), { ms: limitMs }))
  } catch (error) {
    if (error instanceof Refusal) throw error
    if (error instanceof TimedOut) throw new Refusal(408, invalidRequest('timeout'), true)
    throw new Refusal(400, PARSE_ERROR)
  }
}

/** The single JSON-RPC message in the body of a request. Throws a `Refusal` for anything else. */
export const parseMessage = (body: string): Fields => {
  let message: unknown
  try {
    message = JSON.parse(body)
  } catch {
    throw new Refusal(400, PARSE_ERROR)
  }
  if (Array.isArray(message)) throw new Refusal(400, invalidRequest('batches are not accepted'))
  if (!isRecord(message)) throw new Refusal(400, invalidRequest('Invalid Request'))
  return message
}

const readBody = async (request: IncomingMessage): Promise<string> => {
  const chunks: Buffer[] = []
  let size = 0
  // Keep the connection, since the error for a body that is too long is sent over it.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length
    if (size > BODY_MAX) throw new Refusal(413, invalidRequest('too large'), true)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString()
}
