import type { EngineEvent } from './events'
import type { MethodName, MethodParams, MethodResult } from './methods'

/** How a page reaches the engine, on this PC or over the relay. */
export interface EngineClient {
  call<M extends MethodName>(method: M, params: MethodParams<M>): Promise<MethodResult<M>>
  /** Delivers every event from now on; the answer stops it. */
  onEvent(listener: (event: EngineEvent) => void): () => void
  /** The last result that this client holds for the call, at once, or nothing. */
  peek?<M extends MethodName>(method: M, params: MethodParams<M>): MethodResult<M> | undefined
}

export type EngineReply = { result: unknown } | { error: string }
