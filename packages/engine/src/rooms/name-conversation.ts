import { bounded } from '../core'
import type { Conversation } from '../sessions'
import type { RoomServer } from './room-server'

/**
 * Titles a room's conversation as the person knows the room. An approval card that is shown outside its room, where
 * several rooms may have one, is told apart by this title.
 */
export const nameConversation = async (
  conversation: Pick<Conversation, 'rename'>,
  roomId: string,
  server: Pick<RoomServer, 'call'>,
  /** Aborts before the database closes. */
  signal: AbortSignal,
): Promise<void> => {
  const rooms = await bounded(server.call('room_list', {}), { signal })
  const room = rooms?.find(({ id }) => id === roomId)
  if (room) conversation.rename(room.dm?.name ?? room.name)
}
