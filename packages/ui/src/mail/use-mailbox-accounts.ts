import type { EngineClient, GoogleAccountView } from '@pelmoria/contract'
import { useMailAccounts } from '../client/use-mail-accounts'

/** The linked Google accounts; undefined until they are known, "old" when the PC's application has no mail. */
export const useMailboxAccounts = (client: EngineClient): GoogleAccountView[] | 'old' | undefined => {
  const [answer] = useMailAccounts(client, 'mailbox.accounts')
  return answer === 'old' ? answer : answer?.accounts
}
