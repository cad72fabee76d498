import type { EngineClient } from '@pelmoria/contract'
import { ACCOUNT_COPY } from '../chat'
import { useAccountSummary } from './use-account-summary'

/** Which Claude account the assistant works with. */
export const AccountSummary = ({ client, reloadKey }: { client: EngineClient; reloadKey: string }) => {
  const { accounts, auto, accountId } = useAccountSummary(client, reloadKey)
  const label = accounts.find(({ id }) => id === accountId)?.label
  const count = accounts.length
  return (
    <div className="border-t border-border px-5 py-3 text-xs">
      <p className="truncate font-medium">{ACCOUNT_COPY.inUse(ACCOUNT_COPY.name(label))}</p>
      {count > 0 && <p className="mt-0.5 text-muted-foreground">{ACCOUNT_COPY.count(count, auto)}</p>}
    </div>
  )
}
