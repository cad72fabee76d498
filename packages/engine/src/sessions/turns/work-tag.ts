import type { SessionState } from '../state/session-state'

/** The tag that all of some work carries, an untagged piece counting as one more; `fallback` without any work. */
export const sharedTag = (tags: Iterable<string | null>, fallback: string | null = null): string | null => {
  const [tag = fallback, ...others] = new Set(tags)
  return others.length === 0 ? tag : null
}

/** The tag of a message that carries on such work. In a room, tags belong to the room's requests. */
export const resumeTag = ({ kind }: SessionState, tag: string | null): string | null =>
  kind === 'room' ? null : tag
