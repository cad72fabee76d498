import type { EngineClient, EngineEvent } from '@pelmoria/contract'
import { useEffect, useRef } from 'react'
import { useAnswer } from '../client/use-answer'

const changes = ({ type }: EngineEvent) =>
  type === 'account.switched' || type === 'account.limited' || type === 'turn.ended'

/** The person's accounts and the one that the assistant uses. They are read again when `reloadKey` changes. */
export const useAccountSummary = (client: EngineClient, reloadKey: string) => {
  const list = useAnswer(client, 'accounts.list', {}, changes)
  const history = useAnswer(client, 'zun.history', { limit: 1 }, changes)

  const loadedFor = useRef(reloadKey)
  useEffect(() => {
    if (loadedFor.current === reloadKey) return
    loadedFor.current = reloadKey
    list.reload()
    history.reload()
  }, [reloadKey, list.reload, history.reload])

  const { accounts = [], auto = true } = list.answer ?? {}
  return { accounts, auto, accountId: history.answer?.accountId ?? null }
}
