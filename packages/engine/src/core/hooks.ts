import type { EngineEvent } from '@pelmoria/contract'

/** Tells everyone who listens what happened. Never fails. */
export type Emit = (event: EngineEvent) => void

/** Appends one row to the event log. */
export type Log = (kind: string, sessionKey: string | null, detail: object) => void
