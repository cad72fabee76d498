import type { EngineClient, TaxState } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from '../client/follow-answer'

/**
 * A year of the ledger, kept current; at first the engine's current one. The last state stays while another year
 * loads, and when that fails.
 */
export const useTax = (client: EngineClient) => {
  // A new record each time, so that a year whose load failed can be asked for again.
  const [asked, setAsked] = useState<{ year?: number }>({})
  const [state, setState] = useState<TaxState>()
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    const ask = () => client.call('tax.state', asked)
    return followAnswer(client, { ask, changes: ({ type }) => type === 'tax.changed' }, (reply) => {
      setFailed('problem' in reply)
      if (!('problem' in reply)) setState(reply.answer)
    }).stop
  }, [client, asked])
  return { state, failed, setState, setYear: (year: number) => setAsked({ year }) }
}
