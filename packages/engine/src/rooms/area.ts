import type { Area } from '../area'
import type { Core } from '../core'
import { roomLiveMethods, roomMethods } from './methods'
import type { RoomServer } from './room-server'

interface RoomsNeeds {
  roomServer?: RoomServer
}

/** Team rooms. Without a room server the person counts as signed out. */
export const roomsArea = ({ emit }: Core, { roomServer }: RoomsNeeds) => {
  const stopListening = roomServer?.live?.onEvent((event) => emit({ type: 'rooms.live', event }))
  return {
    methods: [roomMethods(roomServer), roomLiveMethods(roomServer)],
    stop: () => stopListening?.(),
  } satisfies Area
}
