import type { Clock, Emit } from '../../core'
import type { RoomServer } from '../room-server'

/** What the pieces of the worker share. */
export interface WorkerContext {
  server: RoomServer
  clock: Clock
  emit: Emit
  log(kind: string, detail: object): void
  /** Fires when the worker stops. */
  signal: AbortSignal
  /** Rejects once the worker has stopped, since a late answer would find the database closed. */
  wait<Result>(promise: Promise<Result>): Promise<Result>
  /** Logs a failure, unless the stop caused it. */
  failed(kind: string, error: unknown, detail?: object): void
}
