import { type Fields, fields, text } from '@pelmoria/contract'
import type { AgentEvent, AgentResult } from '../agent'
import { failureText, isContentRefused, isRefused } from './failure-text'
import { callOf } from './mapped-call'
import { ACP_COPY, ACP_NOTE } from './texts'
import { firstContentText, pathsOf } from './tool-call'

const PATH_KINDS: readonly unknown[] = ['edit', 'delete', 'move']

/** The program (0.59 to 0.72) adds this to the agent's text when plan mode begins or ends. */
const MODE_NOTE = /^\[MODE_UPDATE\] \w+$/

/**
 * The program (0.72) reports this among the agent's thoughts when a request has failed. It then retries for some
 * minutes.
 */
const RETRY_NOTE = /^\[Retry \d+\/\d+\]/

/** The program's text around the topic and summary that the agent gives for its current work. */
const TOPIC_TITLE = /^Update (?:topic to|tactical intent): "(.*)"$/s
const TOPIC_SUMMARY = /\*\*Summary:\*\*\n(.+?)(?:\n\n> \[!STRATEGY\]|$)/s

export type AcpEvents = ReturnType<typeof acpEvents>

/** Converts the reports of one Gemini child into agent events. Unknown reports give none. */
export const acpEvents = () => {
  let unfinishedText = ''
  /** The latest complete text. At the end of the turn it is the answer. */
  let lastText = ''
  /** The agent's summary in the latest step. It is added to the answer if no text follows it. */
  let summary = ''
  /** The reported tool calls of the turn, each with the files that it is to change. */
  const reportedCalls = new Map<string, string[]>()
  let retryShown = false
  /** Whether the program has reported the size of its context. */
  let measured = false
  /** Whether the service has refused the content of the latest message. */
  let contentRefused = false

  const flush = (): AgentEvent[] => {
    const piece = unfinishedText
    unfinishedText = ''
    if (piece.trim() === '') return []
    lastText = piece
    summary = ''
    return [{ kind: 'assistant-text', text: piece }]
  }

  const activity = (call: Fields): AgentEvent[] => {
    const mapped = callOf(call)
    const title = text(call.title)?.replace(TOPIC_TITLE, '$1')
    if (!mapped) return title ? [{ kind: 'activity', text: title }] : []
    const { tool: name, input } = mapped
    return [{ kind: 'activity', tool: { name, input } }]
  }

  const onToolCall = (id: string, call: Fields): AgentEvent[] => {
    const events: AgentEvent[] = []
    if (!reportedCalls.has(id) && call.status !== 'failed') {
      reportedCalls.set(id, PATH_KINDS.includes(call.kind) ? pathsOf(call).paths : [])
      events.push(...flush(), ...activity(call))
      summary = ''
    }
    if (call.status === 'completed' && id.startsWith('update_topic__'))
      summary = TOPIC_SUMMARY.exec(firstContentText(call))?.[1] ?? ''
    // A refused or failed call has changed no file.
    const changed = call.status === 'completed' ? (reportedCalls.get(id) ?? []) : []
    return [...events, ...changed.map((path) => ({ kind: 'file-touched', path }) as const)]
  }

  return {
    /** Handles the params of one "session/update". */
    onUpdate(params: unknown): AgentEvent[] {
      const update = fields(fields(params).update)
      switch (update.sessionUpdate) {
        case 'agent_message_chunk': {
          const content = fields(update.content)
          const spoken = text(content.text) ?? ''
          // Gemini 0.72 sends `reset` when the connection broke during the answer, which then starts again.
          if (fields(update._meta).reset === true) unfinishedText = ''
          if (content.type === 'text' && !MODE_NOTE.test(spoken)) unfinishedText += spoken
          return []
        }
        case 'agent_thought_chunk':
          if (retryShown || !RETRY_NOTE.test(text(fields(update.content).text) ?? '')) return []
          retryShown = true
          return [{ kind: 'activity', text: ACP_COPY.retrying }]
        case 'tool_call':
        case 'tool_call_update': {
          const id = text(update.toolCallId)
          return id ? onToolCall(id, update) : []
        }
        case 'usage_update':
          measured = true
          return contextEvents(update.used)
        default:
          return []
      }
    },

    /**
     * Returns the last events of a turn. `answer` is the response to "session/prompt", or an object with its error.
     * `isPlain`: the message contains nothing that a service could refuse.
     */
    endTurn(answer: unknown, isPlain = true): AgentEvent[] {
      const { error, stopReason, _meta } = fields(answer)
      const events = flush()
      const answered = [lastText, summary].filter(Boolean).join('\n\n')
      lastText = ''
      summary = ''
      retryShown = false
      reportedCalls.clear()
      // The service refused the previous message too, and this one is short and has no attachments. So the cause is in
      // the session itself, for example a damaged file that the agent has read, and the session is abandoned.
      const isSpoilt = contentRefused && isPlain && isContentRefused(error)
      contentRefused = isContentRefused(error)
      if (error) {
        const result = turnResult(false, failureText(error))
        if (isSpoilt) return [...events, { ...result, transcriptGone: true }]
        return [...events, isRefused(error) ? { ...result, refused: true } : result]
      }
      // Up to version 0.61 Gemini sends no "usage_update", only the sum over all model calls of the turn.
      if (!measured)
        events.push(...contextEvents(fields(fields(fields(_meta).quota).token_count).input_tokens))
      const ok = stopReason === 'end_turn'
      return [...events, turnResult(ok, ok ? answered : ACP_NOTE[String(stopReason)])]
    },
  }
}

const contextEvents = (tokens: unknown): AgentEvent[] =>
  typeof tokens === 'number' && tokens > 0 ? [{ kind: 'context', tokens }] : []

const turnResult = (ok: boolean, said = ''): AgentResult => ({
  kind: 'result',
  ok,
  text: said,
  error: null,
  resetsAt: null,
  answers: [],
})
