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
  /** The text is a note that the application wrote, so an "@AI" in it (in a file name) is no call of the AI. */
  note?: true
}

/** The live rooms of the signed-in person. Without a session its calls fail with "rooms_live_unavailable". */
export interface RoomLive {
  status(): RoomLiveStatus
  /** Results and refusals come as events. An open watch of the same id is replaced. */
  watch(id: string, watch: LiveWatch): void
  unwatch(id: string): void
  older(roomId: string, before: string): Promise<LiveRoomMessage[]>
  /** The newest messages as the server has them, oldest first; 100 unless `max` is given. */
  recent(roomId: string, max?: number): Promise<LiveRoomMessage[]>
  /** Answers before the "acked" event. That event never comes when the session ends first. */
  send(roomId: string, body: string, id: string, extras?: RoomSendExtras): Promise<{ id: string }>
  image(roomId: string, messageId: string, index: number): Promise<RoomImage | null>
  /** Fails with "message_exists" once the message stands in the room. */
  fileUploads(roomId: string, messageId: string, files: RoomFileRequest[]): Promise<RoomUploads>
  fileUrl(roomId: string, messageId: string, index: number): Promise<RoomDownload>
  deleteMessage(roomId: string, messageId: string): Promise<void>
  markRead(roomId: string, messageId: string | null): Promise<void>
  typing(roomId: string, on: boolean): void
  onEvent(listener: (event: RoomLiveEvent) => void): () => void
  onSignal(listener: (table: RoomTable, roomId: string | null) => void): () => void
  /** Told whenever a session begins or ceases to run. */
  onLive(listener: (on: boolean) => void): () => void
  /** Matches the session to the signed-in person. */
  refresh(): void
  stop(): Promise<void>
}
