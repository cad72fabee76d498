import type { Timeline } from './document'

/** What an edit made of a timeline, or why it was refused. */
export type EditResult<Extra = object> =
  ({ ok: true; timeline: Timeline; note?: string } & Extra) | { ok: false; why: string }
