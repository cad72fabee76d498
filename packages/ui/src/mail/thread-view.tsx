import type { EngineClient, MailboxItem, MailThreadMessage } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'
import {
  ArrowLeftIcon,
  Badge,
  Button,
  FailedState,
  IconButton,
  mayTakeFocus,
  Notice,
  ScrollArea,
  UNDO_MS,
  UndoBar,
  useTemporary,
} from '../kit'
import { draftKeyOf } from '../unsaved'
import { DraftActions } from './draft-actions'
import { DraftEdit, type EditedDraft } from './draft-edit'
import { DraftEditor } from './draft-editor'
import { isMailSystem, replySubject } from './mail-format'
import { MessageCard } from './message-card'
import { MAIL_UI } from './texts'

interface Props {
  client: EngineClient
  /** The entry of the list that was opened. */
  item: MailboxItem
  onBack: () => void
  /** A draft was sent or deleted. */
  onDraftGone: (draftId: string) => void
}

/** A new, empty draft that answers the message. */
const replyTo = ({ id, from, replyRecipient, subject }: MailThreadMessage): EditedDraft => ({
  replyTo: id,
  to: replyRecipient || from,
  cc: '',
  bcc: '',
  subject: replySubject(subject),
  body: '',
  files: [],
})

/** An existing draft as it is when its edit begins. */
const editOf = (
  draftId: string,
  { id, to, cc, bcc, subject, text, attachments }: MailThreadMessage,
): EditedDraft => ({
  draftId,
  messageId: id,
  to,
  cc,
  bcc,
  subject,
  body: text,
  files: attachments,
})

export const ThreadView = ({
  client,
  item: { accountId, accountLabel, threadId },
  onBack,
  onDraftGone,
}: Props) => {
  const thread = draftKeyOf(client, `${accountId} ${threadId}`)
  const [editing, setEditing] = useState(() => DraftEdit.unfinishedIn(thread))
  const edited = editing?.draft.draftId
  const [outcome, setOutcome] = useState<'saved' | 'sent' | 'removed'>()
  const edit = (draft: EditedDraft) => {
    setOutcome(undefined)
    setEditing(DraftEdit.of(thread, draft))
  }
  const [gone, setGone] = useState<string[]>([])
  const [dropped, setDropped] = useTemporary<DraftEdit>(UNDO_MS)
  const { answer, problem, reload } = useAnswer(
    client,
    'mailbox.thread',
    { accountId, threadId },
    ({ type }) => type === 'mailbox.changed' && !editing,
  )
  const messages = answer?.thread.messages.filter(({ draftId }) => !draftId || !gone.includes(draftId)) ?? []
  const last = messages.at(-1)
  const answered = messages.findLast(({ from }) => !isMailSystem(from))
  const mayReply = answered && !answered.mine && !messages.some(({ draft }) => draft) && !editing
  // Gmail deletes a thread with its last draft, so a missing thread is no error then.
  const emptied = outcome === 'removed' && messages.length === 0

  const endEditing = async (saved: boolean) => {
    const loaded = reload()
    if (saved) {
      await loaded // otherwise the card would show and send the old text
      setOutcome('saved')
    } else if (editing?.changed) setDropped(editing)
    setEditing(undefined)
  }
  const editor = editing && (
    <DraftEditor key={editing.key} client={client} accountId={accountId} edit={editing} onEnd={endEditing} />
  )

  const card = (message: MailThreadMessage) => {
    const { id, draftId } = message
    if (draftId && draftId === edited) return editor
    return (
      <MessageCard
        key={draftId ?? id}
        client={client}
        accountId={accountId}
        message={message}
        startsOpen={message === last || message.draft}
      >
        {message.autopilot && <Notice tone="waiting">{MAIL_UI.autopilot}</Notice>}
        {draftId && !message.autopilot && (
          <DraftActions
            client={client}
            draft={{ accountId, draftId, messageId: id }}
            subject={message.subject}
            askSend={MAIL_UI.askSend(message.to, accountLabel)}
            onEdit={message.editable ? () => edit(editOf(draftId, message)) : undefined}
            onDone={(done) => {
              onDraftGone(draftId)
              setGone((before) => [...before, draftId])
              setOutcome(done)
              reload()
            }}
          />
        )}
      </MessageCard>
    )
  }

  const title = answer ? answer.thread.subject || MAIL_UI.noSubject : problem === undefined && MAIL_UI.loading
  return (
    <div className="absolute inset-0 flex flex-col">
      <div className="flex items-center gap-2 pr-4 pb-2 pl-2">
        <IconButton autoFocus={mayTakeFocus()} label={MAIL_UI.back} onClick={onBack}>
          <ArrowLeftIcon size={16} />
        </IconButton>
        <h3 className="line-clamp-2 min-w-0 flex-1 text-sm font-semibold wrap-anywhere empty:invisible">
          {title}
        </h3>
        <Badge tone="quiet" className="max-w-2/5">
          <span className="truncate">{accountLabel}</span>
        </Badge>
      </div>
      <div className="flex flex-col gap-1 px-4 pb-2 empty:hidden">
        {outcome && <Notice tone="done">{MAIL_UI[outcome]}</Notice>}
        {answer && problem !== undefined && !emptied && <Notice tone="failed">{problem}</Notice>}
      </div>
      <ScrollArea data-rail-end label={title || accountLabel} className="min-h-0 flex-1 px-4 pb-4">
        <div className="flex flex-col gap-2">
          {!answer && problem !== undefined && <FailedState onRetry={reload}>{problem}</FailedState>}
          {messages.map(card)}
          {answer && !messages.some(({ draftId }) => draftId && draftId === edited) && editor}
          {mayReply && (
            <Button className="mt-1 self-start" onClick={() => edit(replyTo(answered))}>
              {MAIL_UI.reply}
            </Button>
          )}
        </div>
      </ScrollArea>
      {dropped && !editing && (
        <UndoBar
          onUndo={() => {
            dropped.undoCancel()
            setEditing(dropped)
            setDropped(undefined)
          }}
        >
          {MAIL_UI.dropped}
        </UndoBar>
      )}
    </div>
  )
}
