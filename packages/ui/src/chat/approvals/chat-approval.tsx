import { type Approval, decideParams, type EngineClient } from '@pelmoria/contract'
import { useMemo } from 'react'
import { ApprovalCard } from './approval-card'
import type { CardProps, VaultFilled } from './card-props'

/** A card of the open conversation, joined to the engine. */
export const ChatApproval = ({
  client,
  approval,
  atPc,
}: {
  client: EngineClient
  approval: Approval
  atPc: boolean
}) => {
  const { id } = approval
  const vaultFilled = useMemo((): VaultFilled => {
    return {
      get: () => client.call('vault.requestFilled', { id }),
      on: (changed) =>
        client.onEvent((event) => {
          if (event.type === 'vault.requestFilled' && event.id === id) changed(event)
        }),
    }
  }, [client, id])

  const decide: CardProps['onDecide'] = (decision, updatedInput) => {
    // A card that could not be decided stays, and the person presses again.
    client.call('approval.decide', decideParams(id, decision, updatedInput)).catch(() => {})
  }
  return (
    <ApprovalCard
      approval={approval}
      atPc={atPc}
      onDecide={decide}
      onVaultAnswer={(values) => client.call('vault.answerRequest', { id, values })}
      vaultFilled={vaultFilled}
    />
  )
}
