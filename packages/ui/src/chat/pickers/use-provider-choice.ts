import type { ProviderId, ProviderState } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../../client/use-change'
import { type ControlProps, reasonOf } from '../control-props'
import { PROVIDER_UI } from './texts'

/** What the person can do in the menu of AIs, and what it shows. `done` is called when a choice is made. */
export const useProviderChoice = ({ client, view, onProblem }: ControlProps, done: () => void) => {
  const [status, setStatus] = useState<ProviderState[] | 'checking' | 'failed'>('checking')
  const [asksKey, setAsksKey] = useState(false)

  const loadStatus = (refresh = false) => {
    // The known status stays until the new one arrives.
    setStatus((now) => (now === 'failed' ? 'checking' : now))
    client.call('providers.status', refresh ? { refresh } : {}).then(
      ({ providers }) => setStatus(providers),
      () => setStatus('failed'),
    )
  }

  const reportRefusal = (why: string) => {
    onProblem(why)
    loadStatus()
  }

  // A refusal can mean that an AI's state has changed, so the status is loaded again.
  const { busy, change: attempt } = useChange(
    (why) => (why === null ? onProblem(null) : reportRefusal(why)),
    (error) => reasonOf(error, PROVIDER_UI.failed),
  )

  const change = async (provider: ProviderId) => {
    if (provider !== view.provider?.id) await client.call('session.setProvider', { key: view.key, provider })
    done()
  }

  return {
    status,
    busy,
    asksKey,
    loadStatus,
    choose: (provider: ProviderId) => attempt(() => change(provider)),
    /** Signs in to Gemini with the vault's key or the given one, and chooses it. */
    signInToGemini: (key?: string) =>
      attempt(async () => {
        const answer = await client.call('providers.login', { provider: 'gemini', ...(key && { key }) })
        // After a refusal the field stays, with the key in it.
        if (answer.ok || answer.needKey) setAsksKey(!answer.ok)
        if (answer.ok) await change('gemini')
        else if (!answer.needKey) reportRefusal(answer.message)
      }),
  }
}
