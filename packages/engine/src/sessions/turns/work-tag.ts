import type { SessionState } from '../state/session-state'

/** The tag (`TurnRecord.tag`) that all pieces of work share; null when they differ, `fallback` when there are none. */
export const sharedTag = (tags: Iterable<string | null>, fallback: string | null = null): string | null => {
  const [tag = fallback, ...others] = new Set(tags)
  return others.length === 0 ? tag : null
}

/** The tag for the message that resumes the work. Null in rooms, which tag their own requests. */
export const resumeTag = ({ kind }: SessionState, tag: string | null): string | null =>
  kind === 'room' ? null : tag
