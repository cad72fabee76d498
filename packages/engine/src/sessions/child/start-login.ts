import type { SessionState } from '../state/session-state'
import type { ResetWait } from '../state/turn-record'

export const setAccount = (session: SessionState, id: string | null): void => {
  if (session.accountId === id) return
  session.record.setAccount(id)
  session.refreshView()
}

/** The person has removed the login in use; null is their own, which stays. */
export const isLoginRemoved = ({ accountId, deps }: SessionState): boolean =>
  accountId !== null && deps.accounts.row(accountId) === null

/** The login for a new child: the one in use as long as it can be used, else the first that can. */
const startAccount = (session: SessionState): string | null => {
  const { accountId, deps } = session
  const { accounts } = deps
  if (session.lacks('accountSwitch')) return null
  if (accountId !== null && accounts.isAvailable(accountId)) return accountId
  return accounts.nextAvailable() ?? (isLoginRemoved(session) ? null : accountId)
}

export const pickStartAccount = (session: SessionState): void => setAccount(session, startAccount(session))

/** The folder of a login. */
export const loginDir = ({ deps }: SessionState, id: string | null): string =>
  id === null ? deps.ownAccountDir : deps.accounts.dirOf(id)

/** The folder of the login for what is asked beside the agent: the one in use, or another one that can be used. */
export const loginDirNow = (session: SessionState): string => {
  const onOwn = session.child && session.accountId === null
  return loginDir(session, onOwn ? null : startAccount(session))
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
