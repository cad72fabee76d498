import { decideParams, type EngineClient } from '@pelmoria/contract'
import { ApprovalCard } from './approval-card'
import type { CardProps } from './card-props'
import { type OnRefused, useDecision } from './use-decision'

type Props = Pick<CardProps, 'approval' | 'atPc' | 'onMailOpen'> & {
  client: EngineClient
  onRefused?: OnRefused
  /** For a host that sends the decision itself. */
  onDecide?: CardProps['onDecide']
}

/** An approval card that sends its decision to the engine. */
export const ChatApproval = ({ client, approval, atPc, onRefused, onDecide, onMailOpen }: Props) => {
  const { id } = approval
  const send = useDecision(onRefused)
  const decide: CardProps['onDecide'] = (decision, updatedInput) =>
    send(() => client.call('approval.decide', decideParams(id, decision, updatedInput)))
  return (
    <ApprovalCard
      approval={approval}
      atPc={atPc}
      onDecide={onDecide ?? decide}
      onVaultAnswer={(values) => client.call('vault.answerRequest', { id, values })}
      client={client}
      onMailEdit={(edit) => client.call('mail.updateDraft', edit)}
      onMailOpen={onMailOpen}
    />
  )
}
