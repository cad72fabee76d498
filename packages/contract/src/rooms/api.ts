import type { RoomChangeKind } from './room'
import type { RoomFileEntry } from './room-file'
import type { RoomFn } from './room-functions'
import type { RoomImage } from './room-image'
import type {
  LiveWatch,
  RoomDownload,
  RoomFileRequest,
  RoomLiveEvent,
  RoomLiveStatus,
  RoomUploads,
} from './room-live'
import type { LiveRoomMessage } from './room-message'

interface MessageRef {
  roomId: string
  messageId: string
}

export interface RoomMethods {
  'rooms.me': (p: object) => { userId: string | null; pcId: string | null }
  /** `RoomFunctions` has the arguments and the result of each function. */
  'rooms.call': (p: { fn: RoomFn; args?: object }) => { result: unknown }
}

export interface RoomLiveMethods {
  'rooms.live.status': (p: object) => RoomLiveStatus
  /** Results and errors come as "rooms.live" events with the same `watch`. */
  'rooms.live.watch': (p: { watch: string } & LiveWatch) => { ok: true }
  'rooms.live.unwatch': (p: { watch: string }) => { ok: true }
  'rooms.live.older': (p: { roomId: string; before: string }) => { messages: LiveRoomMessage[] }
  /** Returns before the store has confirmed the message; an "acked" event follows. */
  'rooms.live.send': (p: {
    roomId: string
    id: string
    body: string
    images?: RoomImage[] | null
    files?: RoomFileEntry[]
  }) => { id: string }
  'rooms.live.fileUploads': (p: MessageRef & { files: RoomFileRequest[] }) => RoomUploads
  'rooms.live.fileUrl': (p: MessageRef & { index: number }) => RoomDownload
  'rooms.live.image': (p: MessageRef & { index: number }) => { image: RoomImage | null }
  'rooms.live.delete': (p: MessageRef) => { ok: true }
  'rooms.live.read': (p: { roomId: string; messageId: string | null }) => { ok: true }
  'rooms.live.typing': (p: { roomId: string; on: boolean }) => { ok: true }
}

export interface RoomEvents {
  /** Without a room id, any room may have changed. */
  'rooms.changed': { roomId: string | null; what: RoomChangeKind }
  'rooms.live': { event: RoomLiveEvent }
}
