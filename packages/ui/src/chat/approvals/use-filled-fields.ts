import type { EngineClient, FilledFields } from '@pelmoria/contract'
import { useFollowedState } from '../../client/use-followed-state'

/** The fields of a requested secret that the browser has filled in so far. */
export const useFilledFields = (client: EngineClient | null, id: string): FilledFields => {
  const [filled] = useFollowedState<FilledFields>(client, id, {
    known: { fields: [], from: {} },
    ask: (_, { call }) => call('vault.requestFilled', { id }),
    apply: (now, event) => (event.type === 'vault.requestFilled' && event.id === id ? event : now),
  })
  return filled
}
