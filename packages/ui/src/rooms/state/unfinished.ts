import type { RoomDocument } from '@pelmoria/contract'
import { attachedNames, keptState } from '../../unsaved'
import { UNSAVED_COPY } from '../../unsaved/texts'
import type { RoomsApi } from '../client/rooms-api'
import { encodeRoomImage } from '../composer/encode-room-image'
import { RoomDraft } from '../composer/room-draft'
import { Outbox, type Unsent } from './outbox'

/** An edit of a document, with the version that its save may replace. */
export type DocumentEdit = Pick<RoomDocument, 'title' | 'body' | 'version'>

/**
 * Messages that are being written or sent. They are kept while the room's screen is closed; their texts also survive a
 * restart.
 */
interface Unfinished {
  messages: Map<string, RoomDraft>
  outboxes: Map<string, Outbox>
}

const kept = new WeakMap<RoomsApi, Unfinished>()

const unfinishedIn = (rooms: RoomsApi): Unfinished => {
  const known = kept.get(rooms) ?? { messages: new Map(), outboxes: new Map() }
  kept.set(rooms, known)
  return known
}

/** A person's open edit of a document. */
export const documentEdit = (me: string | null, id: string) =>
  keptState<DocumentEdit | undefined>(`0:room ${me}:${id}`, undefined)

/** A person's draft of a message for a room. */
export const messageDraft = (rooms: RoomsApi, me: string | null, roomId: string): RoomDraft =>
  getOrCreate(unfinishedIn(rooms).messages, me, roomId, (key) => {
    const draft = new RoomDraft(encodeRoomImage)
    const storageKey = `0:room ${key}` // work under "0:" is stored on disk
    const kept = keptState(`${storageKey}:text`, '')
    draft.setText(kept.get())
    draft.warn(attachedNames.missing(storageKey))
    draft.subscribe(() => {
      kept.set(draft.unsent())
      const { files, pictures } = draft.state
      attachedNames.keep(
        storageKey,
        files.map(({ file }) => file),
        pictures.length,
      )
    })
    return draft
  })

/** A person's messages that a room has not confirmed. */
export const outboxOf = (rooms: RoomsApi, me: string | null, roomId: string): Outbox =>
  getOrCreate(unfinishedIn(rooms).outboxes, me, roomId, (key) => {
    const kept = keptState<Unsent[]>(`0:room ${key}:unsent`, [])
    const storedMessages = kept.get()
    const outbox = new Outbox(
      undefined,
      storedMessages.filter(({ attached }) => !attached),
    )
    const save = () => kept.set(outbox.unsent())
    outbox.subscribe(save)
    // After a restart the files are gone, and a retry would send only the text. Put the text back into the message box.
    const missing = storedMessages.flatMap(({ attached = [] }) => attached)
    if (missing.length > 0) {
      const draft = messageDraft(rooms, me, roomId)
      const before = draft.state
      const withoutFiles = storedMessages.filter(({ attached }) => attached)
      draft.restore(...withoutFiles.map(({ body }) => body))
      draft.warn(UNSAVED_COPY.missing(missing))
      const after = draft.state
      const undo = () => {
        if (draft.state !== after) return // the person has begun to change it
        draft.setText(before.text)
        draft.warn(before.error)
      }
      // If the messages turn out to have arrived, their text is removed from the message box again.
      outbox.restored = { ids: withoutFiles.map(({ id }) => id), undo }
      save()
    }
    return outbox
  })

const getOrCreate = <Item>(
  items: Map<string, Item>,
  me: string | null,
  roomId: string,
  make: (key: string) => Item,
): Item => {
  const key = `${me} ${roomId}`
  const item = items.get(key) ?? make(key)
  items.set(key, item)
  return item
}
