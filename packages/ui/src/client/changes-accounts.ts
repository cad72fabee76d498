import type { EngineEvent } from '@pelmoria/contract'

/** After these events a login may have another state or usage. */
export const changesAccounts = ({ type }: EngineEvent): boolean =>
  type === 'account.switched' || type === 'account.limited' || type === 'turn.ended'
