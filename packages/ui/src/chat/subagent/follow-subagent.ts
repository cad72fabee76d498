import type { EngineClient, MethodResult } from '@pelmoria/contract'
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
  let live = true
  let state: SubagentState = {}
  let timer: ReturnType<typeof setTimeout> | undefined

  const update = (next: SubagentState) => {
    if (!live) return
    const { transcript } = next
    state = transcript
      ? {
          ...next,
          transcript: {
            ...transcript,
            messages: reuseUnchanged(state.transcript?.messages ?? [], transcript.messages),
          },
        }
      : next
    show(state)
    clearTimeout(timer)
    if (transcript?.subagent.status === 'running') timer = setTimeout(poll, SUBAGENT_POLL_MS)
  }
  const ask = () => client.call('session.subagent', subagent)
  const read = () =>
    ask().then(
      (transcript) => update({ transcript }),
      (error: Error) => update({ ...state, error: error.message }),
    )
  const poll = () =>
    ask().then(
      (transcript) => update({ ...state, transcript }),
      (error: Error) => update({ transcript: asStopped(state.transcript), error: error.message }),
    )

  read()
  const stop = client.onEvent((event) => {
    if (event.type === 'session.changed' && event.session.key === subagent.key) read()
  })
  return () => {
    live = false
    clearTimeout(timer)
    stop()
  }
}

/** When polling fails, it is unknown whether the sub-agent still runs. It is shown as stopped. */
const asStopped = (transcript: SubagentState['transcript']): SubagentState['transcript'] =>
  transcript && { ...transcript, subagent: { ...transcript.subagent, status: 'stopped' } }
