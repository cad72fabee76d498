import { isQuestionCard } from '@pelmoria/contract'
import type { ComponentType } from 'react'
import type { CardProps } from './card-props'
import { PermissionCard } from './permission-card'
import { QuestionCard } from './question-card'
import { VAULT_REQUEST } from './tool-words'
import { VaultRequestCard } from './vault-request-card'

/** The first that fits shows an approval. */
const CARDS: { fits: (tool: string) => boolean; Card: ComponentType<CardProps> }[] = [
  { fits: isQuestionCard, Card: QuestionCard },
  { fits: (tool) => tool === VAULT_REQUEST, Card: VaultRequestCard },
  { fits: () => true, Card: PermissionCard },
]

/** One thing that waits for the person's consent or answer. Give it the approval's id as `key`. */
export const ApprovalCard = (props: CardProps) => {
  const card = CARDS.find(({ fits }) => fits(props.approval.tool))
  return card && <card.Card {...props} />
}
