import type { ConversationKind } from './conversation'

/** A conversation's key is its kind, a colon and an id: the PC's for the assistant, the room's for a room, else a UUID. */
export const sessionKeyOf = (kind: ConversationKind, id: string): string => `${kind}:${id}`

export const isKeyOf = (kind: ConversationKind, key: string): boolean =>
  key.startsWith(sessionKeyOf(kind, ''))

/** The id in a key of any kind. It may contain colons itself. */
export const idOfKey = (key: string): string => key.slice(key.indexOf(':') + 1)
