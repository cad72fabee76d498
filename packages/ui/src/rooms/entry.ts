import { lazyComponent } from '../kit'

export const roomScreen = lazyComponent(
  async () => (await import('./screen/room-route-screen')).RoomRouteScreen,
)
export const FloatingChat = lazyComponent(async () => (await import('./floating/floating-chat')).FloatingChat)
export const RoomList = lazyComponent(async () => (await import('./list/room-list')).RoomList)
export const ShareToRoomDialog = lazyComponent(
  async () => (await import('./list/share-to-room-dialog')).ShareToRoomDialog,
)
