import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Button, lazyComponent, ScrollArea } from '../kit'
import { UI } from '../texts'
import { type ChatState, oldestIdOf } from './chat-state'
import { foldHandedOver } from './handoff/fold-handed-over'
import { anchorOf } from './messages/anchor'
import { MoreMessages } from './more-messages'
import { NewAnswerButton } from './new-answer-button'
import { Status } from './status'
import { CHAT_COPY } from './texts'
import { TurnMarks } from './turn-marks'
import { useDrawnPart } from './use-drawn-part'
import { usePublishedHeight } from './use-published-height'
import { useStickToEnd } from './use-stick-to-end'

// The composer can be used before the code for the messages has loaded.
const MessageList = lazyComponent(async () => (await import('./messages/message-list')).MessageList)

type Props = {
  state: ChatState
  /** The agent reads new messages while it works. */
  steers?: boolean
  /** Loads messages older than the known ones. */
  onReadOlder?: () => void
  /** Stays at the top while the messages scroll behind it. */
  header: ReactNode
  /** Stays at the top too, below the header. */
  underHeader?: ReactNode
  /** Shown in place of the messages while there are none. */
  start?: ReactNode
  /** Approvals and questions for the person, after the messages. */
  cards?: ReactNode
}

/** The scrolling part of a chat: the messages, the agent's status, and what waits for the person. */
export const Transcript = ({
  state,
  steers = true,
  onReadOlder,
  header,
  underHeader,
  start,
  cards,
}: Props) => {
  const waitingLabel = steers ? UI.queued : UI.queuedForLater
  const [messages, waiting] = useMemo(
    () => [
      foldHandedOver(state.messages.filter((message) => !message.meta?.queued)),
      state.messages.filter((message) => message.meta?.queued),
    ],
    [state.messages],
  )
  const { scroller, column, toEnd, goTo, unstick, readsBack } = useStickToEnd()
  const top = usePublishedHeight('--sticky-top', scroller)
  const { from, to, wentBack, showOlder, showNewer, showNewest, showAround } = useDrawnPart(messages)
  const hasOlder = from > 0 || oldestIdOf(state) !== state.firstId
  const onNearStart = from > 0 ? showOlder : wentBack && hasOlder ? onReadOlder : undefined

  const newestHidden = to < messages.length

  const scrollToNewest = () => {
    if (newestHidden) showNewest()
    toEnd()
  }
  /** Whether the pointer is pressed on the messages. Scrolling would then change the text that the person selects. */
  const isSelecting = () => column.current?.matches(':active')
  const newest = state.messages.at(-1)
  const known = useRef(state.messages)
  /** The first answer that arrived while the reader was further up. */
  const [unseen, setUnseen] = useState<string | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another newest message may scroll the chat
  useLayoutEffect(() => {
    const lastKnown = state.messages.findLastIndex(({ id }) => known.current.some((old) => old.id === id))
    const added = lastKnown < 0 ? [] : state.messages.slice(lastKnown + 1)
    known.current = state.messages
    // A queued message moves to the end when the agent reads it. That does not count as just said.
    const isJustSaid = newest?.role === 'user' && added.includes(newest)
    // A reader who is further up stays there.
    if (isSelecting()) unstick()
    else if (isJustSaid || !(newestHidden || readsBack())) return scrollToNewest()
    const answer = added.find(({ role }) => role === 'assistant')
    if (answer) setUnseen((first) => first ?? answer.id)
  }, [newest?.id])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new or answered card may scroll the chat
  useLayoutEffect(() => {
    // Do not scroll while the person is answering a card: another one could move under the pointer, or the field in
    // which they write could move away.
    const isAnswering = column.current?.querySelector(
      '[data-guide="approval-card"] :is(button:hover, :read-write:focus)',
    )
    if (isSelecting() || isAnswering) unstick()
    else scrollToNewest()
  }, [state.approvals.map(({ id }) => id).join()])

  const showNewerInPlace = () => {
    unstick() // the end of the column is not the end of the conversation here
    flushSync(showNewer)
  }

  const jumpTo = (id: string) => {
    flushSync(() => showAround(id))
    const message = document.getElementById(anchorOf(id))
    if (message) goTo(message)
  }

  return (
    <div className="@container relative min-h-0 flex-1">
      <ScrollArea
        label={CHAT_COPY.transcript}
        ref={scroller}
        onKeyDown={(event) => {
          if (event.key !== 'End' || !newestHidden || event.target !== event.currentTarget) return
          event.preventDefault()
          scrollToNewest()
        }}
        className="h-full scroll-pt-[calc(var(--sticky-top)+24px)] overflow-x-hidden [--sticky-top:56px] [&::-webkit-scrollbar-track]:mt-(--sticky-top)"
      >
        {/* As wide as the chat with its scrollbar, so that nothing moves when a scrollbar appears. */}
        <div className="w-[100cqw]">
          {/* The scroll margins cancel the scroller's padding. Otherwise the chat would scroll whenever a control in
              the header gets the focus. */}
          <div ref={top} className="sticky top-0 z-20 **:scroll-mt-[calc(-24px-var(--sticky-top))]">
            {header}
            {underHeader}
          </div>
          <div
            ref={column}
            className="mx-auto flex max-w-190 flex-col gap-6 px-8 pt-4 pb-6 @max-[22rem]:px-6 in-data-phone:px-5"
          >
            {onNearStart && <MoreMessages key={`before ${from}`} scroller={scroller} onNear={onNearStart} />}
            {/* Not loaded automatically, since the earlier conversation would seem to be part of the new one. */}
            {state.putAside && hasOlder && !onNearStart && (
              <Button variant="ghost" size="sm" onClick={onReadOlder} className="self-center">
                {UI.zunEarlier}
              </Button>
            )}
            <MessageList messages={messages} from={from} to={to} />
            {newestHidden && (
              <MoreMessages key={`after ${to}`} scroller={scroller} onNear={showNewerInPlace} />
            )}
            {start}
            {/* These belong after the newest message, so they are hidden while that is not rendered. */}
            <div className={newestHidden ? 'hidden' : 'contents'}>
              <Status state={state} />
              {waiting.length > 0 && (
                <section aria-label={waitingLabel} className="flex flex-col gap-2">
                  <p className="text-right text-xs text-muted-foreground">{waitingLabel}</p>
                  <div className="opacity-60">
                    <MessageList messages={waiting} />
                  </div>
                </section>
              )}
              {cards}
            </div>
          </div>
        </div>
      </ScrollArea>
      <TurnMarks messages={state.messages} onPick={jumpTo} />
      {unseen && messages.some(({ id }) => id === unseen) && (
        <NewAnswerButton
          key={`${from} ${to}`}
          messageId={unseen}
          scroller={scroller}
          onPick={() => jumpTo(unseen)}
          onSeen={() => setUnseen(null)}
        />
      )}
    </div>
  )
}
