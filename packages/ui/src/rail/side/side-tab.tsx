import type { EngineClient, SideItem } from '@pelmoria/contract'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { ChatMarkdown } from '../../chat'
import { drafts, useDraft } from '../../chat/composer/drafts'
import {
  ArrowUpIcon,
  BusyDot,
  caretToEnd,
  EmptyState,
  fieldClass,
  IconButton,
  mayTakeFocus,
  Notice,
  ScrollArea,
  useComposition,
} from '../../kit'
import { draftKeyOf } from '../../unsaved'
import { mayAsk, type SideState } from './side-state'
import { SIDE_TAB_COPY } from './texts'
import { useSideQuestions } from './use-side-questions'

type Props = { client: EngineClient; sessionKey: string }

/**
 * A small chat about a conversation. Nothing from it is added to the conversation. Pass the session key also as `key`.
 */
export const SideTab = ({ client, sessionKey }: Props) => {
  const { state, ask } = useSideQuestions(client, sessionKey)
  const { items, ready, oldPc, error } = state
  const draftKey = draftKeyOf(client, `side:${sessionKey}`)
  const text = useDraft(draftKey)
  const { afterComposition, compositionProps } = useComposition()
  const list = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLTextAreaElement>(null)
  // A person who opens the tab wants to ask something.
  useEffect(() => {
    caretToEnd(box.current)
    if (mayTakeFocus()) box.current?.focus()
  }, [])
  const isUnavailable = oldPc || ready === false
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end moves with the list
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [items])

  const send = async () => {
    box.current?.focus() // A tap on the button has closed a phone's keyboard.
    // On another PC's screen the call takes time and the person types on, so remove only the sent text.
    if (!mayAsk(state, text) || !(await ask(text.trim()))) return
    afterComposition(() => {
      const now = drafts.get(draftKey)
      if (now.startsWith(text)) drafts.set(draftKey, now.slice(text.length))
    })
  }
  const keyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    send()
  }
  const note = noteOf(state)
  return (
    <div className="flex h-full flex-col gap-2 text-sm">
      <ScrollArea label={SIDE_TAB_COPY.list} ref={list} className="flex min-h-0 flex-1 flex-col gap-4">
        {note ? (
          <EmptyState className="py-0!">{note}</EmptyState>
        ) : (
          items.map((item) => <Exchange key={item.id} item={item} />)
        )}
      </ScrollArea>
      {error && <Notice tone="failed">{error}</Notice>}
      <div data-rail-foot className="flex items-end gap-2">
        <textarea
          {...compositionProps}
          ref={box}
          rows={2}
          aria-label={SIDE_TAB_COPY.placeholder}
          placeholder={SIDE_TAB_COPY.placeholder}
          value={text}
          disabled={isUnavailable}
          onChange={(event) => drafts.set(draftKey, event.target.value)}
          onKeyDown={keyDown}
          className={fieldClass('resize-none')}
        />
        <IconButton
          variant="primary"
          size="lg"
          label={SIDE_TAB_COPY.ask}
          disabled={!mayAsk(state, text)}
          onClick={send}
        >
          <ArrowUpIcon size={18} />
        </IconButton>
      </div>
      <p data-rail-foot className="text-xs text-muted-foreground">
        {SIDE_TAB_COPY.hint}
      </p>
    </div>
  )
}

/** The text that is shown instead of the questions. */
const noteOf = ({ items, ready, oldPc }: SideState): string | null => {
  if (oldPc) return SIDE_TAB_COPY.oldPc
  if (ready === false) return SIDE_TAB_COPY.notReady
  return ready && items.length === 0 ? SIDE_TAB_COPY.empty : null
}

const Exchange = ({ item: { question, status, answer } }: { item: SideItem }) => (
  <div className="flex flex-col gap-2">
    <p className="max-w-7/8 self-end rounded-2xl bg-muted px-3 py-2 wrap-anywhere whitespace-pre-wrap">
      {question}
    </p>
    {status === 'answering' && (
      <p role="status" className="flex items-center gap-2 text-muted-foreground">
        <BusyDot />
        {SIDE_TAB_COPY.answering}
      </p>
    )}
    {status === 'failed' && <Notice tone="failed">{answer}</Notice>}
    {status === 'done' && <ChatMarkdown text={answer ?? ''} />}
  </div>
)
