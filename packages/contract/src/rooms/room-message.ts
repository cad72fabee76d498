import type { RoomApproval, RoomPerson } from './room'
import type { RoomFileEntry } from './room-file'

export const KINDS = ['text', 'ai', 'system', 'approval', 'document'] as const
export type RoomMessageKind = (typeof KINDS)[number]

/** In UTF-16 units. */
export const ROOM_BODY_MAX = 20_000

/** Written by others, so a reader checks each field that it uses. */
export type RoomMessageMeta = Record<string, unknown>

/** A message as the document store holds it. */
export interface LiveRoomMessage {
  id: string
  roomId: string
  kind: RoomMessageKind
  author: string | null
  body: string
  createdAt: string
  replyTo: string | null
  meta: RoomMessageMeta | null
  /** How many pictures it has. */
  images?: number
  files?: RoomFileEntry[]
  /** Written on this PC, and not yet confirmed by the store. */
  pending?: true
}

/** A message as the screens draw it, and as "room_messages" answers it. */
export interface RoomMessageView {
  id: string
  roomId: string
  kind: RoomMessageKind
  author: RoomPerson | null
  body: string
  createdAt: string
  meta: RoomMessageMeta
  replyTo?: string
  images?: number
  files?: RoomFileEntry[]
  approval: RoomApproval | null
  document: { id: string; title: string } | null
  /** Only on an own message that the room has not confirmed. */
  delivery?: 'pending' | 'failed'
  /** From 0 to 1, while its files go up. */
  uploading?: number
}

/** Whether a text calls the AI: "@AI" as a word of its own, also with the full-width at sign. */
export const mentionsAi = (text: string): boolean => /(?<!\w)[@＠]ai(?!\w)/i.test(text)
