import { ClockIcon } from '../../kit'
import { ChatMarkdown } from '../markdown/chat-markdown'
import { CHAT_COPY } from '../texts'
import type { BlockProps } from './block'
import { DecisionButtons } from './decision-buttons'
import { NoteCard } from './note-card'

/** The result of an automatic check, the morning briefing with several of them, or the morning's open decisions. */
export const CheckCard = ({ message: { text, meta } }: BlockProps) => {
  const head = meta?.kind === 'briefing' ? CHAT_COPY.briefing : CHAT_COPY.checkCard(meta?.check?.title ?? '')
  const old = meta?.decisions?.old ?? []
  return (
    <NoteCard head={head} icon={ClockIcon}>
      <ChatMarkdown text={text} />
      {old.length > 0 && <DecisionButtons ids={old} />}
    </NoteCard>
  )
}
