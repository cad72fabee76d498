import { decideParams, type EngineClient } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { isLinkDown } from '../../client/link-down'
import { ApprovalCard } from './approval-card'
import type { CardProps, VaultFilled } from './card-props'

type Props = Pick<CardProps, 'approval' | 'atPc' | 'onMailOpen'> & {
  client: EngineClient
  /** Gets the reason when a decision was not taken, and null with the next one. */
  onRefused?: (message: string | null) => void
  /** For a host that sends the decision itself. */
  onDecide?: CardProps['onDecide']
}

/** A card of a conversation, joined to the engine. */
export const ChatApproval = ({ client, approval, atPc, onRefused, onDecide, onMailOpen }: Props) => {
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

  /** An answer that was lost on the way may have arrived: then the card goes, and no failure must be left of it. */
  const lost = useRef(false)
  const forgetLost = useEffectEvent(() => lost.current && onRefused?.(null))
  useEffect(() => () => void forgetLost(), [])

  const decide: CardProps['onDecide'] = (decision, updatedInput) => {
    onRefused?.(null)
    // A card that could not be decided stays, and the person presses again.
    return client.call('approval.decide', decideParams(id, decision, updatedInput)).then(
      ({ message }) => message && onRefused?.(message),
      (error: Error) => {
        lost.current = isLinkDown(error)
        onRefused?.(error.message)
      },
    )
  }
  return (
    <ApprovalCard
      approval={approval}
      atPc={atPc}
      onDecide={onDecide ?? decide}
      onVaultAnswer={(values) => client.call('vault.answerRequest', { id, values })}
      vaultFilled={vaultFilled}
      onMailEdit={(edit) => client.call('mail.updateDraft', edit)}
      onMailOpen={onMailOpen}
    />
  )
}
