import type { EngineClient } from '@pelmoria/contract'
import { ACCOUNT_COPY } from '../chat'
import { ChevronRightIcon, tooltip } from '../kit'
import { SIDEBAR_COPY } from './texts'
import { useAccountSummary } from './use-account-summary'

type Props = {
  client: EngineClient
  reloadKey: string
  onOpen: () => void
  /** Called before a press, so that the settings can load meanwhile. */
  onPointerEnter?: () => void
}

/** Shows which Claude account the assistant uses, and opens the settings. */
export const AccountSummary = ({ client, reloadKey, onOpen, onPointerEnter }: Props) => {
  const { accounts, auto, accountId } = useAccountSummary(client, reloadKey)
  const label = accounts.find(({ id }) => id === accountId)?.label
  return (
    <button
      type="button"
      data-guide="settings"
      {...tooltip(SIDEBAR_COPY.settings)}
      onClick={onOpen}
      onPointerEnter={onPointerEnter}
      className="flex w-full items-center gap-2 rounded-xl py-2 pr-2 pl-3 text-left text-xs transition-colors hover:bg-muted"
    >
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{ACCOUNT_COPY.inUse(ACCOUNT_COPY.name(label))}</span>
        <span className="mt-0.5 block text-muted-foreground">
          {ACCOUNT_COPY.count(accounts.length, auto)}
        </span>
      </span>
      <ChevronRightIcon size={16} className="text-muted-foreground" />
    </button>
  )
}
