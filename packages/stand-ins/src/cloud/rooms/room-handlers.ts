import type { RoomEngineFunctions, RoomFunctions } from '@pelmoria/contract'
import type { User } from '../accounts'

/**
 * Every room function. The shared type leaves the arguments of two open, since no screen calls them; their real types
 * are here.
 */
export type AllRoomFunctions = Omit<RoomFunctions, 'room_rename' | 'room_remove_member'> &
  RoomEngineFunctions & {
    room_rename: (a: { room: string; name: string }) => unknown
    room_remove_member: (a: { room: string; who: string }) => unknown
  }

export type RoomHandlers = {
  [F in keyof AllRoomFunctions]: (
    args: Parameters<AllRoomFunctions[F]>[0],
    caller: User,
  ) => ReturnType<AllRoomFunctions[F]>
}
