import type { EngineEvent } from '@pelmoria/contract'

/** Whether the state or the usage of a login may have changed with this event. */
export const changesAccounts = ({ type }: EngineEvent): boolean =>
  type === 'account.switched' || type === 'account.limited' || type === 'turn.ended'
