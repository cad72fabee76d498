import { dateText, type MessageMeta } from '@pelmoria/contract'
import { spawn } from '../child/agent-child'
import { loginLabel } from '../child/login-label'
import { setAccount } from '../child/start-login'
import type { SessionState } from '../state/session-state'
import type { ResetWait } from '../state/turn-record'
import { setPhase } from '../turns/phase'
import { post } from '../turns/posting'
import { clearQuiet } from '../turns/quiet-note'
import { sendAgain } from '../turns/to-child'
import { drain, startAgent } from '../turns/turns'
import { allLimitedText, RESET_NOTE } from './limit-texts'
import { switchTo } from './switching'

/** How often the clock is checked: a timer stands still while the PC sleeps. */
const CHECK_MS = 60_000

export const ALL_LIMITED: MessageMeta = { kind: 'all-limited' }

export const allLimitedNote = (session: SessionState, { until, to }: ResetWait): string =>
  allLimitedText(loginLabel(session, to), dateText(until, session.deps.clock.now()))

/** Lets the running turn, whose agent has ended, wait until its login can be used again. */
export const waitForReset = (session: SessionState, wait: ResetWait): void => {
  const { until, to: login } = wait
  const { clock, emit } = session.deps
  clearQuiet(session)
  emit({ type: 'turn.activity', sessionKey: session.key, text: '' }) // clears the shown activity of the ended agent
  post(session, 'system', allLimitedNote(session, wait), ALL_LIMITED)
  const check = () => {
    const left = until - clock.now()
    if (left <= 0) retry(session, login)
    else session.limitWait = { to: login, timer: clock.setTimeout(check, Math.min(left, CHECK_MS)) }
  }
  check()
}

export const endLimitWait = (session: SessionState): void => {
  const { limitWait, deps } = session
  if (limitWait?.timer) deps.clock.clearTimeout(limitWait.timer)
  session.limitWait = null
}

/** Resumes the turn with the awaited login, or with another one that is usable by now. */
const retry = (session: SessionState, awaited: string | null): void => {
  const { turn, accountId, deps } = session
  endLimitWait(session)
  if (!turn) return
  if (!deps.mayStart(session.conversation)) {
    session.log('session.wait-slot', { parked: true })
    session.limitWait = { to: awaited, timer: null } // `wake` tries again once a slot is free
    return
  }
  const login = loginToResume(session, awaited)
  session.log('switch.retry', { to: login })
  if (login !== null && login !== accountId) {
    switchTo(session, turn, login)
    return
  }
  startAgent(session, () => {
    setAccount(session, login)
    spawn(session)
    sendAgain(session, RESET_NOTE + turn.userText, turn.images)
    setPhase(session, 'starting')
  })
}

/**
 * The login to resume with: the awaited one, unless it was removed or is limited again and another one is usable. Null
 * is the person's own.
 */
const loginToResume = ({ deps: { accounts } }: SessionState, to: string | null): string | null => {
  if (to === null) return null
  const known = accounts.row(to) !== null
  if (known && (!accounts.auto || accounts.isAvailable(to))) return to
  return accounts.nextAvailable() ?? (known ? to : null)
}

/** Resumes a waiting turn early: a login became usable sooner than announced, was added, or was removed. */
export const accountFreed = (session: SessionState, id: string): void => {
  const { limitWait, deps } = session
  const { accounts } = deps
  const waitsForIt = limitWait?.to === id
  const canResume = accounts.row(id) === null ? waitsForIt : accounts.isAvailable(id)
  if (!limitWait?.timer || !(waitsForIt || accounts.auto) || !canResume) return
  session.log('account.freed', { accountId: id })
  retry(session, id)
}

/** Retries what waits for a free slot: a turn after its limit has ended, or a queued message. */
export const wake = (session: SessionState): void => {
  const { limitWait, queue } = session
  if (limitWait?.timer === null) retry(session, limitWait.to)
  else if (queue.waitingSlot) {
    queue.endSlotWait()
    drain(session)
  }
}
