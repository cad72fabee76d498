import type { CodeAnswer } from '../../agent-jobs'
import { loginDir, pickStartAccount } from '../child/start-login'
import { guarded } from '../guarded'
import type { SessionState } from '../state/session-state'
import { setPhase } from '../turns/phase'
import { storeCodeDecision } from './code-mode'

/** How long the judgement may delay the first answer. */
const JUDGE_MS = 5000

/** Has the person's first message judged for code mode, and then calls `start` to start the agent. */
export const judgeFirstMessage = (session: SessionState, msgId: string, start: () => void): void => {
  const { key, cwd, deps } = session
  const { clock, tables } = deps
  pickStartAccount(session)
  const question = {
    text: tables.messages.get(key, msgId)?.text ?? '',
    cwd,
    accountDir: loginDir(session, session.accountId),
  }
  const began = clock.now()

  const applyAnswer = (answer: CodeAnswer) => {
    if (session.judging !== judging) return // stopped, closed or already answered
    endJudging(session)
    const ms = clock.now() - began
    guarded(session, 'judge-code', () => {
      if (answer.ok) storeCodeDecision(session, answer.on, 'judged', { ms })
      else storeCodeDecision(session, false, 'failed', { ms, error: answer.error })
    })
    start()
  }
  const failed = (error: unknown) => applyAnswer({ ok: false, error: String(error) })
  const judging = { timer: clock.setTimeout(() => failed('timeout'), JUDGE_MS) }
  session.judging = judging
  setPhase(session, 'starting')
  deps.judgeCode?.(question).then(applyAnswer, failed)
}

/** Stops waiting for the judgement on code mode; a later answer is ignored. */
export const endJudging = (session: SessionState): void => {
  if (session.judging) session.deps.clock.clearTimeout(session.judging.timer)
  session.judging = null
}
