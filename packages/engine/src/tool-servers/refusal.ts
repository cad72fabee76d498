import type { IncomingMessage, ServerResponse } from 'node:http'

/** An answer that ends a request before a tool server has seen it. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: object,
    /** The rest of the request is not worth hearing. */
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

/** Answers a request that failed, with its `Refusal` if it has one. */
export const refuse = (request: IncomingMessage, response: ServerResponse, error: unknown): void => {
  if (response.writableEnded) return
  const { status, body, drop } = error instanceof Refusal ? error : new Refusal(500, { error: 'failed' })
  if (response.headersSent) {
    response.end(status === 200 ? JSON.stringify(body) : undefined) // another status can no longer be told
    return
  }
  response.writeHead(status, { 'content-type': 'application/json', ...(drop && { connection: 'close' }) })
  response.end(JSON.stringify(body), () => {
    if (drop) request.destroy()
  })
}
