import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../client/use-change'
import { Button, InlineConfirm, Notice } from '../kit'
import { useSay } from '../unsaved'
import { MAIL_UI } from './texts'

const ACTIONS = {
  send: { method: 'mailbox.sendDraft', variant: 'primary', working: MAIL_UI.sending, done: 'sent' },
  remove: { method: 'mailbox.deleteDraft', variant: 'danger', working: MAIL_UI.removing, done: 'removed' },
} as const

interface Props {
  client: EngineClient
  draft: { accountId: string; draftId: string; messageId: string }
  subject: string
  /** The question that the person confirms before the draft is sent. */
  askSend: string
  /** Absent for a draft that cannot be edited here. */
  onEdit?: () => void
  onDone: (outcome: 'sent' | 'removed') => void
}

export const DraftActions = ({ client, draft, subject, askSend, onEdit, onDone }: Props) => {
  const [question, setQuestion] = useState<{ action: keyof typeof ACTIONS; about: string }>()
  // Gmail gives a changed draft a new message id. The question then closes, so that nobody confirms a text that they
  // have not seen.
  const asked = question?.about === draft.messageId ? question.action : undefined
  const [problem, setProblem] = useState<string | null>(null)
  const say = useSay(setProblem)
  // A person who has left the thread believes that the mail was sent, so the error names the mail.
  const unsent = { name: subject, title: MAIL_UI.notSent(subject || MAIL_UI.noSubject) }
  const { busy, change } = useChange((text) =>
    text === null ? setProblem(null) : say(text, asked === 'send' ? unsent : undefined),
  )
  const ask = (action: keyof typeof ACTIONS) => !busy && setQuestion({ action, about: draft.messageId })
  return (
    <>
      {!onEdit && <p className="text-xs text-muted-foreground">{MAIL_UI.notEditable}</p>}
      <div className="flex flex-wrap justify-end gap-2">
        {onEdit && <Button onClick={() => !busy && onEdit()}>{MAIL_UI.edit}</Button>}
        <Button variant={asked ? 'secondary' : 'primary'} onClick={() => ask('send')}>
          {MAIL_UI.send}
        </Button>
        <Button variant="ghost" className="text-danger" onClick={() => ask('remove')}>
          {MAIL_UI.remove}
        </Button>
      </div>
      {asked && (
        <InlineConfirm
          key={asked}
          label={MAIL_UI[asked]}
          confirmLabel={busy ? ACTIONS[asked].working : MAIL_UI[asked]}
          variant={ACTIONS[asked].variant}
          busy={busy}
          onAgree={() =>
            change(() => client.call(ACTIONS[asked].method, draft).then(() => onDone(ACTIONS[asked].done)))
          }
          onCancel={() => setQuestion(undefined)}
        >
          <p className="wrap-anywhere">{asked === 'send' ? askSend : MAIL_UI.askRemove}</p>
        </InlineConfirm>
      )}
      {problem && <Notice tone="failed">{problem}</Notice>}
    </>
  )
}
