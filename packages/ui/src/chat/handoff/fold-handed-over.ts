import type { ChatMessage } from '@pelmoria/contract'

/** A successful handoff as one entry: the system's message about it, and the note that the agent wrote. */
interface HandedOver {
  kind: 'handed-over'
  id: string
  done: ChatMessage
  note: string
}

/** An entry of the message list. */
export type Shown = ChatMessage | HandedOver

/** Combines the request for a note, the note and the message about the new conversation into one entry. */
export const foldHandedOver = (messages: readonly ChatMessage[]): Shown[] => {
  const shown: Shown[] = []
  for (let at = 0; at < messages.length; at++) {
    const message = messages[at] as ChatMessage
    const end = asksForNote(message) ? endOfNote(messages, at + 1) : at
    const done = messages[end]
    if (end > at && done?.role === 'system' && done.meta?.kind === 'handoff' && done.meta.handoff) {
      const answers = messages.slice(at + 1, end).map(({ text }) => text)
      shown.push({ kind: 'handed-over', id: message.id, done, note: answers.join('\n\n') })
      at = end
    } else shown.push(message)
  }
  return shown
}

const asksForNote = ({ role, meta }: ChatMessage): boolean =>
  role === 'user' && meta?.kind === 'handoff' && !meta.handoff

/** The index after the note's last message. */
const endOfNote = (messages: readonly ChatMessage[], from: number): number => {
  let end = from
  while (messages[end]?.role === 'assistant' && !messages[end]?.meta?.kind) end++
  return end
}

/** Splits a received handoff. The first paragraph is the system's, the rest is the agent's note. */
export const splitNote = (text: string): { head: string; note: string } => {
  const [head = '', ...rest] = text.split('\n\n')
  return { head, note: rest.join('\n\n').trim() }
}
