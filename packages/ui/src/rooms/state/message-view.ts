import type { LiveRoomMessage, RoomApproval, RoomMessageView } from '@pelmoria/contract'
import { ROOM } from '../texts'
import type { OutboxEntry } from './outbox'

export type Cards = ReadonlyMap<string, RoomApproval>
type Names = ReadonlyMap<string, string>

/** A text field of a message's `meta`, which comes from other members. */
export const metaText = ({ meta }: Pick<LiveRoomMessage, 'meta'>, field: string): string | undefined => {
  const value = meta?.[field]
  return typeof value === 'string' ? value : undefined
}

export const approvalIdOf = (message: LiveRoomMessage) =>
  message.kind === 'approval' ? metaText(message, 'approvalId') : undefined

const messageView = (
  message: LiveRoomMessage,
  names: Names,
  cards: Cards,
  own?: OutboxEntry,
): RoomMessageView => {
  const { id, roomId, kind, body, createdAt, author, images } = message
  const approvalId = approvalIdOf(message)
  const documentId = kind === 'document' ? metaText(message, 'documentId') : undefined
  const pending = message.pending ? 'pending' : undefined
  return {
    id,
    roomId,
    kind,
    body,
    createdAt,
    images,
    delivery: own?.state === 'failed' ? 'failed' : pending,
    author: author ? { userId: author, name: names.get(author) ?? ROOM.unknownPerson } : null,
    meta: message.meta ?? {},
    replyTo: message.replyTo ?? undefined,
    files: message.files ?? own?.files?.metas,
    uploading: own?.files?.progress,
    approval: (approvalId && cards.get(approvalId)) || null,
    document: documentId ? { id: documentId, title: body } : null,
  }
}

/** A room's messages, with the person's own that the room has not confirmed yet. */
export const messageViews = (
  batch: readonly LiveRoomMessage[],
  outbox: readonly OutboxEntry[],
  { me, names, cards }: { me: string | null; names: Names; cards: Cards },
): RoomMessageView[] => {
  const unsent = outbox
    .filter(({ id }) => !batch.some((message) => message.id === id))
    .map(({ id, roomId, body, createdAt, images }): LiveRoomMessage => {
      const own = { kind: 'text', author: me, replyTo: null, meta: null, pending: true } as const
      return { ...own, id, roomId, body, createdAt, images: images?.length }
    })
  const messages = unsent.length > 0 ? [...batch, ...unsent].sort(byTime) : batch
  const entryOf = (id: string) => outbox.find((entry) => entry.id === id)
  return messages.map((message) => messageView(message, names, cards, entryOf(message.id)))
}

const byTime = (a: LiveRoomMessage, b: LiveRoomMessage) =>
  Number(a.createdAt > b.createdAt) - Number(a.createdAt < b.createdAt)
