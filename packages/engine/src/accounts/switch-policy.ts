import type { AgentEvent, AgentResult } from '../agents'
import type { AccountStore } from './account-store'

/** How long a usage limit is assumed to last when the agent gave no end. */
export const SESSION_WINDOW_MS = 5 * 60 * 60_000
const MAX_SWITCHES = 3

/** What an agent reports when its login has reached a limit. */
export type LimitEvent =
  Pick<AgentResult, 'kind' | 'error' | 'resetsAt'> | Extract<AgentEvent, { kind: 'rate-limit' }>

/** What a conversation does when its login reaches a limit. Null stands for the person's own login. */
export type SwitchDecision =
  | { action: 'switch'; to: string }
  | { action: 'wait'; until: number; to: string | null }
  | { action: 'none' }
  | { action: 'needs-check' }

type Logins = Pick<AccountStore, 'nextAvailable' | 'earliestReset'>

export const isLimit = (event: LimitEvent): boolean =>
  event.kind === 'result' ? event.error === 'rate_limit' : event.status === 'rejected'

export const limitUntil = ({ resetsAt }: Pick<LimitEvent, 'resetsAt'>, now: number): number =>
  resetsAt !== null && resetsAt > now ? resetsAt : now + SESSION_WINDOW_MS

const isLoginFailure = (event: LimitEvent): boolean =>
  event.kind === 'result' &&
  (event.error === 'authentication_failed' || event.error === 'oauth_org_not_allowed')

export const decideSwitch = ({
  error,
  current,
  auto,
  switchCount,
  store,
  now,
}: {
  error: LimitEvent
  current: string | null
  auto: boolean
  /** How often the turn has changed its login. */
  switchCount: number
  store: Logins
  now: number
}): SwitchDecision => {
  if (isLoginFailure(error)) return { action: 'needs-check' }
  if (!isLimit(error)) return { action: 'none' }
  const until = limitUntil(error, now)
  if (!auto) return { action: 'wait', until, to: current }
  return pickNext(store, current, switchCount, now, until)
}

/**
 * Chooses the login to continue with, or the one to wait for. `fallback` is the time at which the current login can be
 * tried again.
 */
export const pickNext = (
  store: Logins,
  current: string | null,
  switchCount: number,
  now: number,
  fallback: number,
): SwitchDecision => {
  if (switchCount >= MAX_SWITCHES) return { action: 'none' }
  const free = store.nextAvailable(current === null ? [] : [current])
  if (free !== null) return { action: 'switch', to: free }
  const reset = store.earliestReset()
  const ownIsSooner = current === null && reset !== null && fallback < reset.at
  if (!reset || ownIsSooner) return { action: 'wait', until: fallback, to: current }
  return { action: 'wait', until: Math.max(reset.at, now), to: reset.id }
}
