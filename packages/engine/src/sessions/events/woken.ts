// Between turns the agent starts again by itself, for a scheduled job or when a background task has ended. It then acts
// under the origin of the turn that started this work, whatever the person has written since.

import { fields, text } from '@pelmoria/contract'
import type { AgentEvent } from '../../agents'
import { callOrigin, PERSON, stricter } from '../../approvals'
import type { SessionState } from '../state/session-state'
import { hasBegun } from './turn-start'

/** Claude's program begins the prompt about ended background tasks with this. */
const TASK_NEWS = '<task-notification>'
const TASK_ID = /<task-id>([^<]+)</g

export const handlePrompt = (
  session: SessionState,
  { prompt }: Extract<AgentEvent, { kind: 'prompted' }>,
): void => {
  const { turn, lastNetwork, wokenFor, networkAgents, historyState, childState } = session
  if (turn && hasBegun(session, turn)) return // the prompt is the turn's own message
  const tasks = [...prompt.matchAll(TASK_ID)].map(([, id = '']) => networkAgents.get(id) ?? PERSON)
  const origin = prompt.startsWith(TASK_NEWS)
    ? tasks.reduce(stricter, lastNetwork)
    : (historyState.jobs.originOfWake(prompt) ?? lastNetwork)
  childState.setWokenFor(stricter(origin, wokenFor ?? PERSON))
}

/** Records the origin of a job that the agent schedules. */
export const recordScheduledJob = (session: SessionState, tool: string, input: unknown): void => {
  const { prompt, recurring, stop } = fields(input)
  const isWakeup = tool === 'ScheduleWakeup'
  if (!(isWakeup || tool === 'CronCreate') || stop === true) return
  const { from } = callOrigin(session)
  session.historyState.jobs.add(text(prompt) ?? '', { origin: from, once: isWakeup || recurring === false })
}
