import { ClockIcon } from '../../kit'
import { ChatMarkdown } from '../markdown/chat-markdown'
import { CHAT_COPY } from '../texts'
import type { BlockProps } from './block'

/** What a check found unasked, or the morning briefing of several. */
export const CheckCard = ({ message: { text, meta } }: BlockProps) => {
  const head = meta?.kind === 'briefing' ? CHAT_COPY.briefing : CHAT_COPY.checkCard(meta?.check?.title ?? '')
  return (
    <article aria-label={head} className="flex flex-col gap-2 rounded-xl border p-4">
      <header className="flex items-center gap-1.5 text-xs font-medium text-muted-foreground">
        <ClockIcon size={14} className="shrink-0 text-accent-text" />
        {head}
      </header>
      <ChatMarkdown text={text} />
    </article>
  )
}
