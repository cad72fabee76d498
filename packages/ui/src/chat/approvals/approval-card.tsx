import { COPIED_DATA_TOOL, isQuestionCard, MAIL_REPLY_TOOL } from '@pelmoria/contract'
import type { ComponentType } from 'react'
import type { CardProps } from './card-props'
import { CopiedDataCard } from './copied-data-card'
import { MailCard } from './mail-card'
import { mailCardOf } from './mail-reply'
import { OneAnswer } from './one-answer'
import { PermissionCard } from './permission-card'
import { QuestionCard } from './question-card'
import { VAULT_REQUEST } from './tool-words'
import { VaultRequestCard } from './vault-request-card'

/** The first entry that fits the tool provides the card. */
const CARDS: { fits: (tool: string) => boolean; Card: ComponentType<CardProps> }[] = [
  { fits: isQuestionCard, Card: QuestionCard },
  { fits: (tool) => tool === COPIED_DATA_TOOL, Card: CopiedDataCard },
  { fits: (tool) => tool === VAULT_REQUEST, Card: VaultRequestCard },
  { fits: () => true, Card: PermissionCard },
]

/** One approval or question that waits for the person. Pass the approval's id as `key`. */
export const ApprovalCard = (props: CardProps) => (
  <OneAnswer onAnswer={props.onDecide}>
    {(onDecide) => <CardOfItsKind {...props} onDecide={onDecide} />}
  </OneAnswer>
)

const CardOfItsKind = (props: CardProps) => {
  const { approval, onDecide, onMailEdit, onMailOpen } = props
  const mail = approval.tool === MAIL_REPLY_TOOL && mailCardOf(approval.input)
  if (mail) {
    const onEdit = onMailEdit ?? (async ({ body }) => onDecide('edit', { ...mail, body }))
    return (
      <MailCard approval={approval} card={mail} onDecide={onDecide} onEdit={onEdit} onMailOpen={onMailOpen} />
    )
  }
  const card = CARDS.find(({ fits }) => fits(approval.tool))
  return card && <card.Card {...props} />
}
