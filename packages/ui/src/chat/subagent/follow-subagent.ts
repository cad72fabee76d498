import type { EngineClient, MethodResult } from '@pelmoria/contract'
import { followAnswer } from '../../client/follow-answer'
import { reuseUnchanged } from '../chat-state'

const SUBAGENT_POLL_MS = 3000

export interface SubagentState {
  transcript?: MethodResult<'session.subagent'>
  /** Why the latest call failed. */
  error?: string
}

/**
 * Loads a sub-agent's transcript now, after each change of its conversation, and every few seconds while it runs.
 * Returns the unsubscribe function.
 */
export const followSubagent = (
  client: EngineClient,
  subagent: { key: string; id: string },
  show: (state: SubagentState) => void,
): (() => void) => {
  let transcript: SubagentState['transcript']
  let timer: ReturnType<typeof setTimeout> | undefined

  const { reload, stop } = followAnswer(
    client,
    {
      ask: () => client.call('session.subagent', subagent),
      changes: (event) => event.type === 'session.changed' && event.session.key === subagent.key,
    },
    ({ answer, problem }) => {
      transcript =
        answer && problem === undefined
          ? { ...answer, messages: reuseUnchanged(transcript?.messages ?? [], answer.messages) }
          : asStopped(transcript)
      show({ transcript, error: problem })
      clearTimeout(timer)
      if (transcript?.subagent.status === 'running') timer = setTimeout(reload, SUBAGENT_POLL_MS)
    },
  )
  return () => {
    clearTimeout(timer)
    stop()
  }
}

/** When a call fails, it is unknown whether a running sub-agent still runs. It is shown as stopped. */
const asStopped = (transcript: SubagentState['transcript']): SubagentState['transcript'] =>
  transcript?.subagent.status === 'running'
    ? { ...transcript, subagent: { ...transcript.subagent, status: 'stopped' } }
    : transcript
