// Outside turns the agent begins again by itself: for a job that it had planned, or when something that it had left in the
// background is done. Whatever the person has written in between, that acts for whom the earlier turn acted for.
import { fields, text } from '@pelmoria/contract'
import type { AgentEvent } from '../../agents'
import { callOrigin, stricter } from '../../approvals'
import type { SessionState } from '../state/session-state'
import { hasBegun } from './turn-start'

/** How Claude's program tells its agent of tasks in the background. */
const TASK_NEWS = '<task-notification>'
const TASK_ID = /<task-id>([^<]+)</g

export const notePrompt = (
  session: SessionState,
  { prompt }: Extract<AgentEvent, { kind: 'prompted' }>,
): void => {
  const { turn, lastNetwork, wokenFor, networkAgents, historyState, childState } = session
  if (turn && hasBegun(session, turn)) return // It is the turn's own message.
  const tasks = [...prompt.matchAll(TASK_ID)].map(([, id = '']) => networkAgents.get(id) ?? false)
  const origin = prompt.startsWith(TASK_NEWS)
    ? tasks.reduce(stricter, lastNetwork)
    : (historyState.jobs.wake(prompt) ?? lastNetwork)
  childState.setWokenFor(stricter(origin, wokenFor ?? false))
}

/** Remembers whom a job acts for that the agent plans. */
export const notePlan = (session: SessionState, tool: string, input: unknown): void => {
  const { prompt, recurring, stop } = fields(input)
  const isWakeup = tool === 'ScheduleWakeup'
  if (!(isWakeup || tool === 'CronCreate') || stop === true) return
  const { from } = callOrigin(session)
  session.historyState.jobs.plan(text(prompt) ?? '', { origin: from, once: isWakeup || recurring === false })
}
