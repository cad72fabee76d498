import { cut, type LiveRoomMessage, type RoomMessageView, text } from '@pelmoria/contract'
import { cutText, plainText } from './notice-text'

/**
 * Only this many characters of a message are processed for a notification: a whole pasted log would block the
 * application.
 */
const READ_MAX = 2000

/** The fields of a room's message that a notification needs. */
export interface RoomNotice {
  id: string
  kind: string
  authorId: string | null
  authorName?: string
  body: string
  /** In milliseconds; NaN when the message has no valid time. */
  at: number
  callerUserId?: string
  images: number
  documentTitle?: string
}

export const roomNotice = (message: LiveRoomMessage | RoomMessageView): RoomNotice => {
  const { id, kind, author, body, createdAt, meta, images = 0 } = message
  const person = typeof author === 'string' ? { userId: author, name: undefined } : author
  return {
    id,
    kind,
    authorId: person?.userId ?? null,
    authorName: person?.name,
    body,
    at: Date.parse(createdAt),
    callerUserId: text(meta?.callerUserId),
    images,
    documentTitle: 'document' in message ? message.document?.title : undefined,
  }
}

/** Whether a message deserves a notification: what others wrote, and the AI's answers to the person's own requests. */
export const needsNotification = ({ kind, authorId, callerUserId }: RoomNotice, me: string): boolean =>
  kind === 'ai'
    ? callerUserId === me
    : (kind === 'text' || kind === 'document') && !!authorId && authorId !== me

/** The text of a notification. It stands for one message and for `others` further ones. */
export const roomNoticeBody = (sender: string, message: RoomNotice, others: number): string => {
  const { kind, documentTitle, body, images } = message
  const words = cutText(plainText((kind === 'document' && documentTitle) || cut(body, READ_MAX)))
  const attached = images > 1 ? `사진 ${images}장` : images === 1 ? '사진' : '파일'
  return `${sender}: ${words || attached}${others > 0 ? ` (외 ${others}개)` : ''}`
}
