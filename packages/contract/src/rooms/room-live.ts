import type { RoomFileEntry } from './room-file'
import type { LiveRoomMessage } from './room-message'

export interface RoomLiveStatus {
  /** Whether live rooms are on; null while the session starts. */
  on: boolean | null
  /** Whether texts can be written directly to the store. */
  directText: boolean
  files?: true
}

export const ROOM_LIVE_OFF: RoomLiveStatus = { on: false, directText: false }
export const ROOMS_LIVE_UNAVAILABLE = 'rooms_live_unavailable'

/** One of the person's rooms, with the time up to which they have read it. */
export interface LiveRoomEntry {
  id: string
  lastMessageAt: string | null
  readAt: string | null
  hasRead: boolean
}

/** The most people whose presence one watch can report. */
export const PRESENCE_MAX = 500

export type LiveWatch =
  | { what: 'messages' | 'typing'; roomId: string }
  | { what: 'rooms' }
  | { what: 'presence'; userIds: string[] }

export type RoomLiveEvent =
  | ({ kind: 'status' } & RoomLiveStatus)
  /** The whole current page of messages. */
  | { kind: 'batch'; watch: string; messages: LiveRoomMessage[] }
  | { kind: 'left'; watch: string }
  | { kind: 'typing'; watch: string; userIds: string[] }
  | { kind: 'rooms'; watch: string; rooms: LiveRoomEntry[] }
  | { kind: 'presence'; watch: string; online: string[] }
  /** The watch has ended with an error. */
  | { kind: 'error'; watch: string; error: string }
  /** The store confirmed a sent message, or refused it with `error`. */
  | { kind: 'acked'; id: string; error: string | null }

/** A file to upload. */
export type RoomFileRequest = Omit<RoomFileEntry, 'key'>

/** The upload address of a file, and the exact headers to send. */
export interface UploadSlot {
  url: string
  headers: Record<string, string>
}

/** One entry and one slot for each requested file, in the same order. */
export interface RoomUploads {
  files: RoomFileEntry[]
  uploads: UploadSlot[]
}

export interface RoomDownload {
  url: string
  name: string
}
