import type { LiveRoomEntry, LiveRoomMessage, RoomChangeKind } from '@pelmoria/contract'
import type { Clock } from '../../core'
import type { RoomLive, RoomSendExtras } from '../room-live'

/** How long a typing mark lasts. */
export const TYPING_FOR_MS = 8000

export interface StoreConfig {
  apiKey: string
  projectId: string
  /** Without it there is no presence. */
  databaseURL: string | null
}

/** The cloud's switches. Without the store section live rooms are off. */
export interface ClientConfig {
  firebase: StoreConfig | null
  rooms: { directText: boolean; files: boolean }
}

/** Signs in to the document store. Held in memory only. */
export interface StoreToken {
  token: string
  userId: string
}

/** Stand-ins on this PC for the store's three services, each as "host:port". For development only. */
export interface Emulators {
  auth: string
  store: string
  database: string
}

export interface RoomFilesCall {
  call(action: 'upload' | 'download', body: object): Promise<unknown>
  /** The object storage. An answer with any other address is refused. */
  origin: string
}

export interface LiveSessionOptions {
  userId: string
  config(): Promise<ClientConfig>
  token(): Promise<StoreToken>
  files?: RoomFilesCall
  emulators?: Emulators
  configEveryMs?: number
  /** Called after every reading of the configuration. */
  onDirectText?(directText: boolean, files: boolean): void
  clock: Clock
  log(record: { message: string; why?: string; error?: string }): void
}

export type Stop = () => void

export interface MessageHandlers {
  /** The whole current page, the oldest first. */
  batch(messages: LiveRoomMessage[]): void
  error(error: unknown): void
  /** The person is no longer a member. */
  left?(): void
}

export interface RoomSignal {
  roomId: string | null
  what: RoomChangeKind
}

/** One session of the document store. A listener starts once it is ready, and a call waits for that. */
export interface LiveSession
  extends Pick<
    RoomLive,
    'older' | 'recent' | 'image' | 'fileUploads' | 'fileUrl' | 'deleteMessage' | 'markRead' | 'typing'
  > {
  /** False when the session failed or was closed during its start. */
  readonly ready: Promise<boolean>
  refreshConfig(): Promise<void>
  network(on: boolean): Promise<void>
  /** How many sends are not settled. */
  pending(): number
  directText(): boolean
  files(): boolean
  /** Failed or closed; both are final. */
  failed(): boolean
  onFailed(listener: () => void): Stop
  /** `again` is the id to use. `acked` never settles when the session closes before the store has answered. */
  send(
    roomId: string,
    body: string,
    again?: string,
    extras?: RoomSendExtras,
  ): Promise<{ id: string; acked: Promise<void> }>
  subscribe(roomId: string, handlers: MessageHandlers): Stop
  onTyping(roomId: string, listener: (userIds: string[]) => void): Stop
  onRooms(listener: (rooms: LiveRoomEntry[]) => void, onError?: (error: unknown) => void): Stop
  onSignals(listener: (signal: RoomSignal) => void, onAi?: (roomId: string) => void): Stop
  presence(userIds: string[], listener: (online: Set<string>) => void): Stop
  close(): Promise<void>
}
