import type { RoomFileEntry } from './room-file'
import type { LiveRoomMessage } from './room-message'

export interface RoomLiveStatus {
  /** Null while a session is starting. */
  on: boolean | null
  /** Whether text may be written straight into the store. */
  directText: boolean
  files?: true
}

export const ROOM_LIVE_OFF: RoomLiveStatus = { on: false, directText: false }
export const ROOMS_LIVE_UNAVAILABLE = 'rooms_live_unavailable'

/** One of the person's rooms, with their read mark. */
export interface LiveRoomEntry {
  id: string
  lastMessageAt: string | null
  readAt: string | null
  hasRead: boolean
}

/** Whose presence one watch can follow. */
export const PRESENCE_MAX = 500

export type LiveWatch =
  | { what: 'messages' | 'typing'; roomId: string }
  | { what: 'rooms' }
  | { what: 'presence'; userIds: string[] }

export type RoomLiveEvent =
  | ({ kind: 'status' } & RoomLiveStatus)
  /** The whole current page. */
  | { kind: 'batch'; watch: string; messages: LiveRoomMessage[] }
  | { kind: 'left'; watch: string }
  | { kind: 'typing'; watch: string; userIds: string[] }
  | { kind: 'rooms'; watch: string; rooms: LiveRoomEntry[] }
  | { kind: 'presence'; watch: string; online: string[] }
  /** The watch is over. */
  | { kind: 'error'; watch: string; error: string }
  /** The store confirmed a send, or refused it with `error`. */
  | { kind: 'acked'; id: string; error: string | null }

/** A file for which an upload slot is asked. */
export type RoomFileRequest = Omit<RoomFileEntry, 'key'>

/** Where a file is put, with exactly these headers. */
export interface UploadSlot {
  url: string
  headers: Record<string, string>
}

/** One entry and one slot for each file, in the order asked. */
export interface RoomUploads {
  files: RoomFileEntry[]
  uploads: UploadSlot[]
}

export interface RoomDownload {
  url: string
  name: string
}
