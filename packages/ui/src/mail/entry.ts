import { lazyComponent, MailIcon } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import { useMailboxAccounts } from './use-mailbox-accounts'

export const mailTab: RailTab = {
  id: 'mail',
  label: RAIL_LABEL.mail,
  icon: MailIcon,
  layout: 'wide',
  useStatus({ client }) {
    const accounts = useMailboxAccounts(client)
    return { offered: Array.isArray(accounts) && accounts.length > 0 }
  },
  body: lazyComponent(async () => (await import('./mail-tab')).MailBody),
}
