export { createRoomServer } from './create-room-server'
export { createRoomLive } from './live/create-room-live'
export type { ClientConfig, Emulators, RoomFilesCall, StoreToken } from './live/live-session'
export type { RoomServer } from './room-server'
