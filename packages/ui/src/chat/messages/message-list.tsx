import type { ChatMessage } from '@pelmoria/contract'
import { type ComponentType, memo, useEffect, useState } from 'react'
import type { Shown } from '../handoff/fold-handed-over'
import { HandoffCard, HandoffMessage, HandoffRequest } from '../handoff/handoff-card'
import { anchorOf } from './anchor'
import { Answer } from './answer'
import { AppMessage } from './app-message'
import type { BlockProps } from './block'
import { CardMessage } from './card-message'
import { CheckCard } from './check-card'
import { DispatchNote } from './dispatch-note'
import { MailNote } from './mail-note'
import { NetworkMessage } from './network-message'
import { SeenMessages } from './seen-messages'
import { StatusLine } from './status-line'
import { ThreadCard, ThreadTask } from './thread-messages'
import { UserBubble } from './user-bubble'

/** The first entry that fits renders a message. Special kinds come before the plain roles. */
const BLOCKS: { fits: (message: ChatMessage) => boolean; Block: ComponentType<BlockProps> }[] = [
  { fits: ({ role, meta }) => role === 'system' && meta?.kind === 'handoff', Block: HandoffMessage },
  { fits: ({ role, meta }) => role === 'system' && meta?.kind === 'thread', Block: ThreadCard },
  { fits: ({ role, meta }) => role === 'user' && meta?.kind === 'handoff', Block: HandoffRequest },
  { fits: ({ role, meta }) => role === 'user' && meta?.kind === 'thread', Block: ThreadTask },
  { fits: ({ role, meta }) => role === 'user' && meta?.kind === 'network', Block: NetworkMessage },
  { fits: ({ role }) => role === 'system', Block: StatusLine },
  { fits: ({ role }) => role === 'user', Block: UserBubble },
  { fits: ({ meta }) => meta?.kind === 'check' || meta?.kind === 'briefing', Block: CheckCard },
  { fits: ({ meta }) => meta?.kind === 'dispatch', Block: DispatchNote },
  { fits: ({ meta }) => meta?.kind === 'mail', Block: MailNote },
  { fits: ({ meta }) => meta?.kind === 'ui' && meta.ui !== undefined, Block: CardMessage },
  { fits: ({ meta }) => meta?.kind === 'app' && meta.app !== undefined, Block: AppMessage },
  { fits: () => true, Block: Answer },
]

type Props = {
  messages: Shown[]
  /** The indexes of the first message to render and of the one after the last. */
  from?: number
  to?: number
}

/** The messages of one conversation. Mount a new list for each. */
export const MessageList = memo(({ messages, from = 0, to }: Props) => {
  const [seen] = useState(() => new SeenMessages())
  useEffect(() => seen.add(messages), [seen, messages])
  return (
    // Consecutive status lines, such as those of a sub-agent's calls, are close together.
    <div className="flex flex-col gap-6 [&>[role=status]+[role=status]]:-mt-4">
      {messages
        .slice(from, to)
        .map((message) =>
          'kind' in message ? (
            <HandoffCard
              key={message.id}
              id={anchorOf(message.id)}
              text={message.done.text}
              handoff={message.done.meta?.handoff}
              note={message.note}
            />
          ) : (
            <Message key={message.id} message={message} seen={seen} />
          ),
        )}
    </div>
  )
})

const Message = memo(({ message, seen }: { message: ChatMessage; seen: SeenMessages }) => {
  const [isNew] = useState(() => seen.isNew(message))
  const block = BLOCKS.find(({ fits }) => fits(message))
  if (!block) return null
  const drawn = <block.Block message={message} isNew={isNew} />
  if (message.role !== 'assistant') return drawn
  return (
    <div id={anchorOf(message.id)} className="flex flex-col empty:hidden">
      {drawn}
    </div>
  )
})
