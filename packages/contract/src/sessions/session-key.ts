import type { ConversationKind } from './conversation'

/**
 * A conversation's key: its kind, a colon and an id. The id is the PC's for the assistant, the room's for a room,
 * otherwise a UUID.
 */
export const sessionKeyOf = (kind: ConversationKind, id: string): string => `${kind}:${id}`

export const isKeyOf = (kind: ConversationKind, key: string): boolean =>
  key.startsWith(sessionKeyOf(kind, ''))

/** The id in a key of any kind. The id may contain colons. */
export const idOfKey = (key: string): string => key.slice(key.indexOf(':') + 1)
