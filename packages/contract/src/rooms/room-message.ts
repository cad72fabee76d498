import type { RoomApproval, RoomPerson } from './room'
import type { RoomFileEntry } from './room-file'

export const KINDS = ['text', 'ai', 'system', 'approval', 'document'] as const
export type RoomMessageKind = (typeof KINDS)[number]

/** In UTF-16 units. */
export const ROOM_BODY_MAX = 20_000

/** Further fields of a message. Other people's programs wrote them, so check each one before using it. */
export type RoomMessageMeta = Record<string, unknown>

/** A message as the store holds it. */
export interface LiveRoomMessage {
  id: string
  roomId: string
  kind: RoomMessageKind
  author: string | null
  body: string
  createdAt: string
  replyTo: string | null
  meta: RoomMessageMeta | null
  /** The number of pictures. */
  images?: number
  files?: RoomFileEntry[]
  /** Written on this PC, and not confirmed by the store yet. */
  pending?: true
}

/** A message as the screens draw it and the cloud's function "room_messages" returns it. */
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
  /** Only on the person's own messages that the room has not confirmed. */
  delivery?: 'pending' | 'failed'
  /** Upload progress of the message's files, from 0 to 1. */
  uploading?: number
}

/** Whether a text mentions the AI: "@AI" as a separate word, also with a full-width at sign. */
export const mentionsAi = (text: string): boolean => /(?<!\w)[@＠]ai(?!\w)/i.test(text)
