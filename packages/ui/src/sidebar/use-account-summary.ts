import type { EngineClient, EngineEventType } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

const CHANGES: readonly EngineEventType[] = ['account.switched', 'account.limited', 'turn.ended']

/** The person's logins and the one that the assistant uses. Another `reloadKey` has them read again. */
export const useAccountSummary = (client: EngineClient, reloadKey: string) => {
  const [summary, setSummary] = useState({ count: 0, auto: true, label: undefined as string | undefined })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says when to look again
  useEffect(() => {
    let asked = 0
    const load = async () => {
      const number = ++asked
      const [{ accounts, auto }, { accountId }] = await Promise.all([
        client.call('accounts.list', {}),
        client.call('zun.history', { limit: 1 }),
      ])
      if (number !== asked) return
      setSummary({ count: accounts.length, auto, label: accounts.find(({ id }) => id === accountId)?.label })
    }
    const look = () => void load().catch(() => {}) // What is shown stays.
    look()
    const stop = client.onEvent(({ type }) => {
      if (CHANGES.includes(type)) look()
    })
    return () => {
      asked = Number.NaN
      stop()
    }
  }, [client, reloadKey])

  return summary
}
