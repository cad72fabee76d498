import type { SessionState } from '../state/session-state'
import type { ResetWait } from '../state/turn-record'

export const setAccount = (session: SessionState, id: string | null): void => {
  if (session.accountId === id) return
  session.record.setAccount(id)
  session.refreshView()
}

/** Whether the person has removed the login in use. Their own login (null) cannot be removed. */
export const isLoginRemoved = ({ accountId, deps }: SessionState): boolean =>
  accountId !== null && deps.accounts.row(accountId) === null

/**
 * The login for a new child: the current one if it is usable, else the first usable one. The person's own login (null)
 * does not count as usable. If there is no usable one, the current login stays, or null replaces it if it was removed.
 */
const accountForNewChild = (session: SessionState): string | null => {
  const { accountId, deps } = session
  const { accounts } = deps
  if (session.lacks('accountSwitch')) return null
  if (accountId !== null && accounts.isAvailable(accountId)) return accountId
  return accounts.nextAvailable() ?? (isLoginRemoved(session) ? null : accountId)
}

export const pickStartAccount = (session: SessionState): void =>
  setAccount(session, accountForNewChild(session))

/** The folder of a login. */
export const loginDir = ({ deps }: SessionState, id: string | null): string =>
  id === null ? deps.ownAccountDir : deps.accounts.dirOf(id)

/**
 * The login folder for requests beside the agent's work: that of the current login, or of another one that is usable.
 */
export const loginDirNow = (session: SessionState): string => {
  const usesOwnLogin = session.child && session.accountId === null
  return loginDir(session, usesOwnLogin ? null : accountForNewChild(session))
}

/** Returns which login to wait for, and until when, if all of them are at their limit. Otherwise null. */
export const allLimitedWait = (session: SessionState): ResetWait | null => {
  const { accountId, child, deps } = session
  const { accounts, clock } = deps
  // The limit of the person's own login is unknown until it is used, so start with it.
  if (child || accountId === null || session.lacks('accountSwitch') || accounts.nextAvailable()) return null
  const reset = accounts.auto
    ? accounts.earliestReset()
    : { id: accountId, at: accounts.view(accountId)?.limitedUntil ?? 0 }
  return reset && reset.at > clock.now() ? { action: 'wait', until: reset.at, to: reset.id } : null
}
