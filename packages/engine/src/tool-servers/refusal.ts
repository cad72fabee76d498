/** An answer that ends a request to the gateway before a tool server has seen it. */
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
