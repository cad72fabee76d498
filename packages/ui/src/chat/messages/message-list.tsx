import type { ChatMessage } from '@pelmoria/contract'
import { type ComponentType, memo, useEffect, useState } from 'react'
import { Answer } from './answer'
import type { BlockProps } from './block'
import { CardMessage } from './card-message'
import { SeenMessages } from './seen-messages'
import { StatusLine } from './status-line'
import { UserBubble } from './user-bubble'

/** The first that fits draws a message. A kind with a look of its own comes before the plain roles. */
const BLOCKS: { fits: (message: ChatMessage) => boolean; Block: ComponentType<BlockProps> }[] = [
  { fits: ({ role }) => role === 'system', Block: StatusLine },
  { fits: ({ role }) => role === 'user', Block: UserBubble },
  { fits: ({ meta }) => meta?.kind === 'ui', Block: CardMessage },
  { fits: () => true, Block: Answer },
]

type Props = {
  messages: ChatMessage[]
  /** Place of the first message to draw. */
  from?: number
}

/** The messages of one conversation. Mount a new list for each. */
export const MessageList = memo(({ messages, from = 0 }: Props) => {
  const [seen] = useState(() => new SeenMessages())
  useEffect(() => seen.add(messages), [seen, messages])
  return (
    <div className="flex flex-col gap-6">
      {messages.slice(from).map((message) => (
        <Message key={message.id} message={message} seen={seen} />
      ))}
    </div>
  )
})

const Message = memo(({ message, seen }: { message: ChatMessage; seen: SeenMessages }) => {
  const [isNew] = useState(() => seen.isNew(message.id))
  const block = BLOCKS.find(({ fits }) => fits(message))
  return block && <block.Block message={message} isNew={isNew} />
})
