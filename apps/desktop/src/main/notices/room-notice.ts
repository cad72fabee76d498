import { cut, type LiveRoomMessage, type RoomMessageView, text } from '@pelmoria/contract'
import { cutText, plainText } from './notice-text'

/** Enough of a message for its notification. Reading a whole pasted log would hold up the application. */
const READ_MAX = 2000

/** What a notification needs of a room's message. */
export interface RoomNotice {
  id: string
  kind: string
  authorId: string | null
  authorName?: string
  body: string
  /** In milliseconds; not a number when the message has no readable time. */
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

/** What others wrote, and the AI's answers to the person's own calls. */
export const noticeable = ({ kind, authorId, callerUserId }: RoomNotice, me: string): boolean =>
  kind === 'ai'
    ? callerUserId === me
    : (kind === 'text' || kind === 'document') && !!authorId && authorId !== me

/** `others` is the number of further new messages that the notification stands for. */
export const roomNoticeBody = (sender: string, message: RoomNotice, others: number): string => {
  const { kind, documentTitle, body, images } = message
  const said = cutText(plainText((kind === 'document' && documentTitle) || cut(body, READ_MAX)))
  const attached = images > 1 ? `사진 ${images}장` : images === 1 ? '사진' : '파일'
  return `${sender}: ${said || attached}${others > 0 ? ` (외 ${others}개)` : ''}`
}
