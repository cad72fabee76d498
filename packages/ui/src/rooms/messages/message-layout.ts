import { type RoomMessageView, roomAiFileOk, roomAiFilesNote } from '@pelmoria/contract'
import { dayOf } from '../state/labels'

const GROUP_MS = 5 * 60_000

/** A message and its position among its neighbours. */
export interface Placed {
  message: RoomMessageView
  /** A date line is shown before this message. */
  newDay: boolean
  /** The message belongs to the same group as the previous one. */
  follows: boolean
  lastOfGroup: boolean
  /** For an AI answer: the message with the files that the AI created. */
  aiFiles?: RoomMessageView
}

/** Whether the message posts the files of an AI answer, or names files that were left out. */
const isAiFilesMessage = ({ kind, body, files = [] }: RoomMessageView): boolean => {
  const parsed = kind === 'text' ? roomAiFilesNote(body) : null
  if (!parsed) return false
  return files.length > 0 ? files.every(({ name }) => roomAiFileOk(name)) : parsed.note !== null
}

/** Maps the id of an AI answer to the message with its files, which the PC of the AI's caller posted. */
const aiFilesUnder = (messages: readonly RoomMessageView[]) => {
  const byAnswer = new Map<string, RoomMessageView>()
  for (const message of messages) {
    const { replyTo, author } = message
    if (!replyTo || !author || byAnswer.has(replyTo) || !isAiFilesMessage(message)) continue
    const answer = messages.find(({ id }) => id === replyTo)
    if (answer?.kind === 'ai' && answer.meta.callerUserId === author.userId) byAnswer.set(replyTo, message)
  }
  return byAnswer
}

export const layOut = (messages: readonly RoomMessageView[]): Placed[] => {
  const aiFilesOf = aiFilesUnder(messages)
  const hidden = new Set(aiFilesOf.values())
  const days = messages.map(({ createdAt }) => dayOf(createdAt))
  const follows = messages.map((message, index) => {
    const before = messages[index - 1]
    if (!before || hidden.has(before) || days[index] !== days[index - 1]) return false
    return (
      (message.kind === 'text' || message.kind === 'document') &&
      message.kind === before.kind &&
      message.author !== null &&
      message.author.userId === before.author?.userId &&
      Date.parse(message.createdAt) - Date.parse(before.createdAt) < GROUP_MS
    )
  })
  return messages
    .map((message, index) => ({
      message,
      newDay: days[index] !== days[index - 1],
      follows: follows[index] === true,
      lastOfGroup: !follows[index + 1],
      aiFiles: aiFilesOf.get(message.id),
    }))
    .filter(({ message }) => !hidden.has(message))
}
