import type { SessionState } from '../state/session-state'
import type { ResetWait } from '../state/turn-record'

export const setAccount = (session: SessionState, id: string | null): void => {
  if (session.accountId === id) return
  session.record.setAccount(id)
  session.refreshView()
}

/** Chooses the login for a new child: the one in use as long as it can be used, else the first that can. */
export const pickStartAccount = (session: SessionState): void => {
  const { accountId, deps } = session
  const { accounts } = deps
  if (session.lacks('accountSwitch')) setAccount(session, null)
  else if (accountId === null || !accounts.isAvailable(accountId)) {
    const known = accountId !== null && accounts.row(accountId) !== null
    setAccount(session, accounts.nextAvailable() ?? (known ? accountId : null))
  }
}

/** Carrying on cut work is pointless while every login is limited; this tells what to wait for. */
export const allLimitedWait = (session: SessionState): ResetWait | null => {
  const { accountId, child, deps } = session
  const { accounts, clock } = deps
  // Nobody knows of a limit of the person's own login before it is tried.
  if (child || accountId === null || session.lacks('accountSwitch') || accounts.nextAvailable()) return null
  const reset = accounts.auto
    ? accounts.earliestReset()
    : { id: accountId, at: accounts.view(accountId)?.limitedUntil ?? 0 }
  return reset && reset.at > clock.now() ? { action: 'wait', until: reset.at, to: reset.id } : null
}
