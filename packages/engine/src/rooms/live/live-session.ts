import type { LiveRoomEntry, LiveRoomMessage, RoomChangeKind } from '@pelmoria/contract'
import type { Clock } from '../../core'
import type { RoomLive, RoomSendExtras } from '../room-live'

/** How long a typing mark lasts. */
export const TYPING_FOR_MS = 8000

export interface StoreConfig {
  apiKey: string
  projectId: string
  /** Without this address, nobody is shown as online. */
  databaseURL: string | null
}

/** The cloud's configuration. If `firebase` is null, rooms work without pictures, files and typing marks. */
export interface ClientConfig {
  firebase: StoreConfig | null
  rooms: { directText: boolean; files: boolean }
}

/** The token for signing in to the document store. Kept in memory only. */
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
  /** The address of the object storage. Upload and download addresses elsewhere are refused. */
  origin: string
}

export interface LiveSessionOptions {
  userId: string
  config(): Promise<ClientConfig>
  token(): Promise<StoreToken>
  files?: RoomFilesCall
  emulators?: Emulators
  configEveryMs?: number
  /**
   * Called each time the configuration was loaded: whether rooms may write texts directly to the document store, and
   * send files.
   */
  onDirectText?(directText: boolean, files: boolean): void
  clock: Clock
  log(record: { message: string; why?: string; error?: string }): void
}

export type Stop = () => void

export interface MessageHandlers {
  /** Called with the whole current page, oldest message first. */
  batch(messages: LiveRoomMessage[]): void
  error(error: unknown): void
  /** Called when the person is no longer a member. */
  left?(): void
}

export interface RoomSignal {
  roomId: string | null
  what: RoomChangeKind
}

/** One session of the document store. Calls and listeners wait until it is ready. */
export interface LiveSession
  extends Pick<
    RoomLive,
    'older' | 'recent' | 'image' | 'fileUploads' | 'fileUrl' | 'deleteMessage' | 'markRead' | 'typing'
  > {
  /** False when the session failed or was closed during its start. */
  readonly ready: Promise<boolean>
  /** The number of sends that are not confirmed or refused yet. */
  pending(): number
  directText(): boolean
  files(): boolean
  /** Whether the session has failed or was closed. Both are final. */
  failed(): boolean
  onFailed(listener: () => void): Stop
  /**
   * `retriedId` is the message id of an earlier attempt. `acked` stays pending if the session closes before the store
   * has answered.
   */
  send(
    roomId: string,
    body: string,
    retriedId?: string,
    extras?: RoomSendExtras,
  ): Promise<{ id: string; acked: Promise<void> }>
  subscribe(roomId: string, handlers: MessageHandlers): Stop
  onTyping(roomId: string, listener: (userIds: string[]) => void): Stop
  onRooms(listener: (rooms: LiveRoomEntry[]) => void, onError?: (error: unknown) => void): Stop
  onSignals(listener: (signal: RoomSignal) => void, onAi?: (roomId: string) => void): Stop
  presence(userIds: string[], listener: (online: Set<string>) => void): Stop
  close(): Promise<void>
}
