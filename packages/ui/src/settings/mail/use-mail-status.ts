import type { EngineClient } from '@pelmoria/contract'
import { useMailAccounts } from '../../client/use-mail-accounts'

/** The autopilot's status for each Google account. */
export const useMailStatus = (client: EngineClient) => useMailAccounts(client, 'mail.status')
