import type { EngineEvent } from '@pelmoria/contract'

/** Sends an event to all listeners. Never throws. */
export type Emit = (event: EngineEvent) => void

/** Adds a row to the event log. */
export type Log = (kind: string, sessionKey: string | null, detail: object) => void
