import {
  fields,
  isRecord,
  KINDS,
  type LiveRoomMessage,
  parseRoomFiles,
  ROOM_IMAGE_MAX,
  type RoomMessageKind,
  type RoomMessageMeta,
  text,
} from '@pelmoria/contract'

/** The ISO string for one of the store's timestamps; null for any other value. */
export const isoOf = (value: unknown): string | null => {
  const time = value as { toDate?: () => Date } | null | undefined
  return typeof time?.toDate === 'function' ? time.toDate().toISOString() : null
}

/** Whether the value is a plain object. The store's timestamps and bytes are objects too. */
const isMap = (value: unknown): value is RoomMessageMeta =>
  isRecord(value) && Object.getPrototypeOf(value) === Object.prototype

const isImageCount = (value: unknown): value is number =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= ROOM_IMAGE_MAX

/** Parses a message document. Anyone in the room may have written it. Null when it is not a valid message. */
export const liveMessage = (
  roomId: string,
  id: string,
  data: unknown,
  now: number,
  pending = false,
): LiveRoomMessage | null => {
  const { kind, body, author, createdAt, replyTo, meta, images, files: named } = fields(data)
  if (!KINDS.includes(kind as RoomMessageKind) || typeof body !== 'string') return null
  const files = parseRoomFiles(named, roomId, id)
  return {
    id,
    roomId,
    kind: kind as RoomMessageKind,
    author: text(author) ?? null,
    body,
    createdAt: isoOf(createdAt) ?? new Date(now).toISOString(),
    replyTo: text(replyTo) ?? null,
    meta: isMap(meta) ? meta : null,
    ...(isImageCount(images) && { images }),
    ...(files && { files }),
    ...(pending && { pending }),
  }
}
