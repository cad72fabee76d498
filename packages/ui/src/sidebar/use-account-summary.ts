import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useRef } from 'react'
import { changesAccounts } from '../client/changes-accounts'
import { useAnswer } from '../client/use-answer'

/** The person's accounts and the one that the assistant uses. They are read again when `reloadKey` changes. */
export const useAccountSummary = (client: EngineClient, reloadKey: string) => {
  const list = useAnswer(client, 'accounts.list', {}, changesAccounts)
  const history = useAnswer(client, 'zun.history', { limit: 1 }, changesAccounts)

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
