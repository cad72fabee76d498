/*
 * Shows the accounts as rows, or a placeholder if there are none. It keeps no state: the parent
 * passes the accounts in, and `onRemove` receives the id of the row whose button was clicked. Each
 * row gives its account to `Usage`, which draws the bar and, unless the account is active, the
 * words from `statusLine`.
 */
import { type AccountView, untilText } from '@pelmoria/contract'
import { Badge, Button, classes, Roll, rovingList } from '../../kit'
import { NoRows, Row, Rows } from '../parts'
import { ACCOUNTS_COPY } from './texts'

/**
 * Call it only for accounts that are not active: an active one would fall through to the standby
 * text.
 */
const statusLine = ({ status, limitedUntil }: AccountView): string => {
  if (status === 'needs-check') return ACCOUNTS_COPY.needsCheck
  if (status !== 'limited') return ACCOUNTS_COPY.standby
  return limitedUntil
    ? ACCOUNTS_COPY.limitedUntil(untilText(limitedUntil, Date.now()))
    : ACCOUNTS_COPY.limited
}

type Props = { accounts: readonly AccountView[]; onRemove: (id: string) => void }

export const AccountList = ({ accounts, onRemove }: Props) => {
  if (accounts.length === 0) return <NoRows>{ACCOUNTS_COPY.empty}</NoRows>
  return (
    <Rows ref={rovingList}>
      {accounts.map((account) => (
        <Row
          key={account.id}
          aria-label={ACCOUNTS_COPY.name(account.label)}
          className={classes(account.status === 'active' && 'bg-muted/60')}
          name={
            <>
              {ACCOUNTS_COPY.name(account.label)}
              {account.status === 'active' && <Badge tone="done">{ACCOUNTS_COPY.active}</Badge>}
            </>
          }
          note={account.emailMasked}
          actions={
            <>
              <Usage account={account} />
              <Button variant="ghost" size="sm" onClick={() => onRemove(account.id)}>
                {ACCOUNTS_COPY.remove}
              </Button>
            </>
          }
        />
      ))}
    </Rows>
  )
}

const Usage = ({ account }: { account: AccountView }) => {
  const { status, usagePct } = account
  // A limited account gets a full bar in the warning colour and no percentage, whatever `usagePct`
  // says: at 80 the bar is still 100% wide. Otherwise a null `usagePct` hides the figure and
  // leaves the bar empty, while 0 still shows as a figure.
  const limited = status === 'limited'
  // The text line has a minimum height, because it is empty for an active account without a usage
  // figure.
  return (
    <div className="mr-2 flex w-60 flex-col gap-1.5 text-xs text-muted-foreground">
      <div className="flex min-h-4 gap-2">
        {status !== 'active' && (
          <Roll className={classes((limited || status === 'needs-check') && 'text-warning')}>
            {statusLine(account)}
          </Roll>
        )}
        {usagePct !== null && !limited && (
          <span className="ml-auto tabular-nums">{ACCOUNTS_COPY.usage(usagePct)}</span>
        )}
      </div>
      <div className="h-1 overflow-hidden rounded-full bg-selected">
        <div
          className={classes('h-full transition-[width] duration-slow', limited ? 'bg-warning' : 'bg-accent')}
          style={{ width: `${limited ? 100 : (usagePct ?? 0)}%` }}
        />
      </div>
    </div>
  )
}
