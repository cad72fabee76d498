import type { SessionState } from '../state/session-state'

/** The tag that all pieces of work share; null when they differ, `fallback` when there are none. */
export const sharedTag = (tags: Iterable<string | null>, fallback: string | null = null): string | null => {
  const [tag = fallback, ...others] = new Set(tags)
  return others.length === 0 ? tag : null
}

/**
 * The tag for a message that resumes work with this tag. Rooms use tags for their own requests, so it is null there.
 */
export const resumeTag = ({ kind }: SessionState, tag: string | null): string | null =>
  kind === 'room' ? null : tag
