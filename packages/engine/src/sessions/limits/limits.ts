import {
  decideSwitch,
  type LimitEvent,
  limitUntil,
  pickNext,
  SESSION_WINDOW_MS,
  type SwitchDecision,
} from '../../accounts'
import { spawn } from '../child/agent-child'
import { loginLabel } from '../child/login-label'
import { isLoginRemoved, pickStartAccount, setAccount } from '../child/start-login'
import { guarded } from '../guarded'
import type { SessionState } from '../state/session-state'
import type { TurnRecord } from '../state/turn-record'
import { sendAgain } from '../turns/to-child'
import { endTurn, endWithNote } from '../turns/turn-end'
import { finish, replaceChild } from '../turns/turns'
import { LIMIT_TEXTS, needsCheckText } from './limit-texts'
import { ALL_LIMITED, allLimitedNote, waitForReset } from './limit-wait'
import { isAnswered, switchTo } from './switching'

/** Marks the login as limited, so that other conversations do not use it. */
export const recordLimit = (session: SessionState, event: LimitEvent, detail: object = {}): void => {
  const { accountId, deps } = session
  const until = limitUntil(event, deps.clock.now())
  if (accountId !== null) {
    guarded(session, 'limit', () => deps.accounts.markLimited(accountId, until))
    deps.emit({ type: 'account.limited', accountId, until })
  }
  session.log('account.limited', { accountId, until, ...detail })
}

/** Handles the limit of the running turn's login. */
export const onLimit = (session: SessionState, turn: TurnRecord, event: LimitEvent): void => {
  const { accountId: current, deps } = session
  const { accounts: store, clock } = deps
  recordLimit(session, event)
  const { switchCount } = turn
  const now = clock.now()
  apply(session, turn, decideSwitch({ error: event, current, auto: store.auto, switchCount, store, now }))
}

/** Handles a login that was refused during a turn. Only the person can repair it. */
export const onAuthFailure = (session: SessionState, turn: TurnRecord): void => {
  const { accountId, deps } = session
  const { accounts, clock } = deps
  if (accountId !== null) guarded(session, 'needs-check', () => accounts.markNeedsCheck(accountId))
  session.log('account.needs-check', { accountId })
  if (isLoginRemoved(session)) {
    void replaceChild(session, turn, () => {
      pickStartAccount(session)
      spawn(session)
      sendAgain(session, turn.userText, turn.images)
    })
    return
  }
  // The turn has already changed logins, so it goes on with the next one.
  if (accountId !== null && turn.ladder > 0) {
    const now = clock.now()
    apply(session, turn, pickNext(accounts, accountId, turn.switchCount, now, now + SESSION_WINDOW_MS))
    return
  }
  const reset = accountId === null ? accounts.earliestReset() : null
  if (reset && reset.at > clock.now()) {
    // The person's own login was only tried because the other logins are at their limit. Many people are not signed in
    // to their own, so wait for the earliest reset instead.
    void replaceChild(session, turn, () => {
      setAccount(session, reset.id)
      waitForReset(session, { action: 'wait', until: reset.at, to: reset.id })
    })
    return
  }
  // The next message starts a new agent, which reads the login again or uses another one.
  void replaceChild(session, turn, () => {
    endWithNote(session, turn, 'failed', needsCheckText(loginLabel(session, accountId)), {
      kind: 'needs-check',
    })
    finish(session, 'failed')
  })
}

/** Switches the login, waits for it or ends the turn, as decided. */
const apply = (session: SessionState, turn: TurnRecord, decision: SwitchDecision): void => {
  session.log('switch.decide', decision)
  switch (decision.action) {
    case 'switch':
      switchTo(session, turn, decision.to)
      break
    case 'wait':
      if (isAnswered(session, turn)) {
        // The turn has its answer already, so there is nothing to wait for.
        endWithNote(session, turn, 'done', allLimitedNote(session, decision), ALL_LIMITED)
      } else void replaceChild(session, turn, () => waitForReset(session, decision))
      break
    case 'none':
      endWithNote(session, turn, 'failed', LIMIT_TEXTS.capReached)
      break
    case 'needs-check':
      endTurn(session, 'failed')
  }
}
