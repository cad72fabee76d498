import type { RoomDocument } from '@pelmoria/contract'
import type { RoomsApi } from '../client/rooms-api'
import { encodeRoomImage } from '../composer/encode-room-image'
import { RoomDraft } from '../composer/room-draft'

/** An edit of a document, with the version that its save may replace. */
export type DocumentEdit = Pick<RoomDocument, 'title' | 'body' | 'version'>

/** What the person has begun to write. It outlives the screens of a room, which come and go with a click. */
interface Unfinished {
  messages: Map<string, RoomDraft>
  documents: Map<string, DocumentEdit>
}

const kept = new WeakMap<RoomsApi, Unfinished>()

const unfinishedIn = (rooms: RoomsApi): Unfinished => {
  const known = kept.get(rooms) ?? { messages: new Map(), documents: new Map() }
  kept.set(rooms, known)
  return known
}

export const documentEdits = (rooms: RoomsApi) => unfinishedIn(rooms).documents

/** The message being written by a person in a room. */
export const messageDraft = (rooms: RoomsApi, me: string | null, roomId: string): RoomDraft => {
  const { messages } = unfinishedIn(rooms)
  const key = `${me} ${roomId}`
  const draft = messages.get(key) ?? new RoomDraft(encodeRoomImage)
  messages.set(key, draft)
  return draft
}
