import { Notice } from '../../kit'
import { ChatMarkdown } from '../markdown/chat-markdown'
import { CHAT_COPY } from '../texts'
import type { BlockProps } from './block'
import { Steps } from './steps'

/** An agent's answer, below the steps that it took for it. */
export const Answer = ({ message, isNew }: BlockProps) => {
  const steps = message.meta?.steps ?? []
  return (
    <div aria-live={isNew ? 'polite' : undefined} className="flex flex-col gap-1.5">
      {steps.length > 0 && <Steps steps={steps} />}
      <ChatMarkdown text={message.text} reveal={isNew} />
      {message.meta?.failed && (
        <Notice tone="failed" role="status">
          {CHAT_COPY.turnFailed}
        </Notice>
      )}
    </div>
  )
}
