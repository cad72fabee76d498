import type { EngineClient, TaxState } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from '../client/follow-answer'

/**
 * One year of the ledger, kept current. At first this is the engine's current year. While another year loads, or if
 * that fails, the last state stays.
 */
export const useTax = (client: EngineClient) => {
  // A new object for each request, so that a year that failed to load can be requested again.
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
