import type { Clock, Emit } from '../../core'
import type { RoomServer } from '../room-server'

/** What the parts of the worker share. */
export interface WorkerContext {
  server: RoomServer
  clock: Clock
  emit: Emit
  log(kind: string, detail: object): void
  /** Aborts when the worker stops. */
  signal: AbortSignal
  /** Waits for a promise, but rejects once the worker has stopped, since the database may be closed by then. */
  wait<Result>(promise: Promise<Result>): Promise<Result>
  /** Logs a failure, unless the stop caused it. */
  logFailure(kind: string, error: unknown, detail?: object): void
}
