import type { EngineClient, TaxState } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from '../client/follow-answer'

/** A year of the ledger, kept current. The last state stays while another year loads, and when that fails. */
export const useTax = (client: EngineClient, year: number | undefined) => {
  const [state, setState] = useState<TaxState>()
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    const ask = () => client.call('tax.state', year === undefined ? {} : { year })
    return followAnswer(client, { ask, changes: ({ type }) => type === 'tax.changed' }, (reply) => {
      setFailed('problem' in reply)
      if (!('problem' in reply)) setState(reply.answer)
    }).stop
  }, [client, year])
  return { state, failed, setState }
}
