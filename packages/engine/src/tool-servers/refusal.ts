import type { IncomingMessage, ServerResponse } from 'node:http'

/** The error response to a request that must not reach a tool server. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: object,
    /** Closes the connection without reading the rest of the request. */
    readonly drop = false,
  ) {
    super(JSON.stringify(body))
  }
}

export const RPC_INVALID_REQUEST = -32600
export const RPC_NO_METHOD = -32601
export const RPC_INVALID_PARAMS = -32602
export const RPC_PARSE_ERROR = -32700

export const rpcError = (code: number, message: string, id: unknown = null): object => ({
  jsonrpc: '2.0',
  id,
  error: { code, message },
})

/** Sends the answer for a failed request: its `Refusal`, or status 500. */
export const refuse = (request: IncomingMessage, response: ServerResponse, error: unknown): void => {
  if (response.writableEnded) return
  const { status, body, drop } = error instanceof Refusal ? error : new Refusal(500, { error: 'failed' })
  if (response.headersSent) {
    // The headers are sent, usually by `keepAlive` with status 200. Only an answer with that status can follow.
    response.end(status === 200 ? JSON.stringify(body) : undefined)
    return
  }
  response.writeHead(status, { 'content-type': 'application/json', ...(drop && { connection: 'close' }) })
  response.end(JSON.stringify(body), () => {
    if (drop) request.destroy()
  })
}
