import { mentionsAi, ROOM_BODY_MAX, type RoomMessageView } from '@pelmoria/contract'
import type { RoomsApi } from '../client/rooms-api'
import type { RoomSend } from '../composer/room-draft'
import type { RoomState } from '../state/use-room'
import { ROOM } from '../texts'

type Room = Pick<RoomState, 'live' | 'session' | 'sendDirect' | 'sendFiles'> & {
  messages: Pick<RoomState['messages'], 'reload' | 'loaded' | 'value'>
}

/**
 * Chooses how to send a message. Text goes straight into the store, unless the store is unavailable or the text calls
 * the AI or is too long. Then it goes through the room server, after its pictures and files, so that the AI finds them
 * in the room.
 */
export const sendToRoom =
  (
    rooms: Pick<RoomsApi, 'send' | 'messages'>,
    roomId: string,
    { live, session, messages, sendDirect, sendFiles }: Room,
  ): RoomSend =>
  async (text, images, files, clearAttachments) => {
    const direct = live?.directText() === true
    if (images.length > 0 && !direct) throw new Error(ROOM.imagesOff)
    if (files.length > 0 && !live?.files()) throw new Error(ROOM.filesOff)

    if (direct && !mentionsAi(text) && text.length <= ROOM_BODY_MAX) {
      if (files.length === 0) return sendDirect(text, images)
      if (images.length === 0) return sendFiles(text, files)
      // A message has either pictures or files, never both.
      await sendDirect(text, images)
      clearAttachments()
      return sendFiles('', files)
    }

    if (images.length > 0) await sendDirect('', images)
    const delivered = files.length > 0 && sendFiles('', files, { wait: true })
    clearAttachments()
    await delivered
    if (!text) return
    const count = (list: readonly RoomMessageView[]) => list.filter(({ body }) => body === text).length
    await rooms.send(roomId, text).catch(async (error: unknown) => {
      // Perhaps the message arrived and only the response was lost. Another call would make the AI do its work twice.
      const now = messages.loaded ? await rooms.messages(roomId).catch(() => []) : []
      if (count(now) > count(messages.value)) return
      // For a text that is too long, the server returns only an error code.
      throw text.length > ROOM_BODY_MAX ? new Error(ROOM.tooLong) : error
    })
    live?.typing(roomId, false)
    session?.markRead(roomId, null).catch(() => {}) // the screen sets the mark again at the next change
    if (!live) messages.reload()
  }
