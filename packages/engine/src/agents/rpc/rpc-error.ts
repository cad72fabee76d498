/** What a JSON-RPC request fails with, on either side. */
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

/** The request cannot be answered any more. */
export class ProgramGone extends RpcError {
  constructor(message: string) {
    super(-32000, message)
  }
}

export const METHOD_NOT_FOUND = -32601
export const INTERNAL_ERROR = -32603
