import type {
  LiveRoomMessage,
  LiveWatch,
  RoomDownload,
  RoomFileEntry,
  RoomFileRequest,
  RoomImage,
  RoomLiveEvent,
  RoomLiveStatus,
  RoomTable,
  RoomUploads,
} from '@pelmoria/contract'

/** What a message carries beside its text: pictures or files, never both. */
export interface RoomSendExtras {
  images?: RoomImage[]
  files?: RoomFileEntry[]
  replyTo?: string
  /** Whether the application wrote the text. An "@AI" in it, as in a file name, does not call the AI. */
  note?: true
}

/**
 * The live rooms of the signed-in person. Without a session most calls fail with "rooms_live_unavailable", and `send`
 * with "direct_text_off".
 */
export interface RoomLive {
  status(): RoomLiveStatus
  /** Results and errors are sent as events. Replaces an open subscription with the same id. */
  watch(id: string, watch: LiveWatch): void
  unwatch(id: string): void
  older(roomId: string, before: string): Promise<LiveRoomMessage[]>
  /** The newest messages as the server has them, oldest first; 100 unless `max` is given. */
  recent(roomId: string, max?: number): Promise<LiveRoomMessage[]>
  /** Resolves before the "acked" event. That event never comes if the session ends first. */
  send(roomId: string, body: string, id: string, extras?: RoomSendExtras): Promise<{ id: string }>
  image(roomId: string, messageId: string, index: number): Promise<RoomImage | null>
  /** Rejects with "message_exists" when the message is already in the room. */
  fileUploads(roomId: string, messageId: string, files: RoomFileRequest[]): Promise<RoomUploads>
  fileUrl(roomId: string, messageId: string, index: number): Promise<RoomDownload>
  deleteMessage(roomId: string, messageId: string): Promise<void>
  markRead(roomId: string, messageId: string | null): Promise<void>
  typing(roomId: string, on: boolean): void
  onEvent(listener: (event: RoomLiveEvent) => void): () => void
  onSignal(listener: (table: RoomTable, roomId: string | null) => void): () => void
  /** Calls `listener` when a session is ready, and when it ends. Returns the unsubscribe function. */
  onLive(listener: (on: boolean) => void): () => void
  /** Starts or ends the session after a sign-in or sign-out. */
  refresh(): void
  stop(): Promise<void>
}
