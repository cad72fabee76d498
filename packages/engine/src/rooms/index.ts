export type { RoomLive, RoomSendExtras } from './room-live'
export type { RoomServer, SharedDocument } from './room-server'
