/** An error response of a JSON-RPC request, in both directions. */
export class RpcError extends Error {
  override readonly name = 'RpcError'

  constructor(
    readonly code: number,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
  }
}

/** The program has ended, so the request gets no response. */
export class ProgramGone extends RpcError {
  constructor(message: string) {
    super(SERVER_ERROR, message)
  }
}

const SERVER_ERROR = -32000
export const METHOD_NOT_FOUND = -32601
export const INTERNAL_ERROR = -32603
