import type { Timeline } from './document'

/** The edited timeline, or why the edit was refused. */
export type EditResult<Extra = object> =
  ({ ok: true; timeline: Timeline; note?: string } & Extra) | { ok: false; why: string }
