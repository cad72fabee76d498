import { type Fields, fields, text } from '@pelmoria/contract'
import type { AgentEvent, AgentResult } from '../agent'
import { failureText, isRefused, isUnfit } from './failure-text'
import { callOf } from './mapped-call'
import { ACP_COPY, ACP_NOTE } from './texts'
import { firstContentText, pathsOf } from './tool-call'

const PATH_KINDS: readonly unknown[] = ['edit', 'delete', 'move']

/** The program (0.59 to 0.72) puts this between the agent's words when the agent begins or ends a plan. */
const MODE_NOTE = /^\[MODE_UPDATE\] \w+$/

/** What 0.72 says among the agent's thoughts when a request has failed; it tries for some minutes. */
const RETRY_NOTE = /^\[Retry \d+\/\d+\]/

/** The program's words around what the agent says of its present work. */
const TOPIC_TITLE = /^Update (?:topic to|tactical intent): "(.*)"$/s
const TOPIC_SUMMARY = /\*\*Summary:\*\*\n(.+?)(?:\n\n> \[!STRATEGY\]|$)/s

export type AcpEvents = ReturnType<typeof acpEvents>

/** Turns what one Gemini child reports into agent events. What it cannot read gives none. */
export const acpEvents = () => {
  let said = ''
  /** The latest whole piece of text: at the end of the turn it is the answer. */
  let last = ''
  /** What the agent has told of its work in the latest step. It may end with that, and say nothing more. */
  let summary = ''
  /** The steps of the turn that were told, with the files that each is to change. */
  const shown = new Map<string, string[]>()
  let retrying = false
  /** The program has told how full its context is. */
  let measured = false
  /** The service would not take what the latest message or the record holds. */
  let unfit = false

  const flush = (): AgentEvent[] => {
    const piece = said
    said = ''
    if (piece.trim() === '') return []
    last = piece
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

  const step = (id: string, call: Fields): AgentEvent[] => {
    const events: AgentEvent[] = []
    if (!shown.has(id) && call.status !== 'failed') {
      shown.set(id, PATH_KINDS.includes(call.kind) ? pathsOf(call).paths : [])
      events.push(...flush(), ...activity(call))
      summary = ''
    }
    if (call.status === 'completed' && id.startsWith('update_topic__'))
      summary = TOPIC_SUMMARY.exec(firstContentText(call))?.[1] ?? ''
    // One that the person declined, or that failed, has changed nothing.
    const changed = call.status === 'completed' ? (shown.get(id) ?? []) : []
    return [...events, ...changed.map((path) => ({ kind: 'file-touched', path }) as const)]
  }

  return {
    /** The params of one "session/update". */
    onUpdate(params: unknown): AgentEvent[] {
      const update = fields(fields(params).update)
      switch (update.sessionUpdate) {
        case 'agent_message_chunk': {
          const content = fields(update.content)
          const spoken = text(content.text) ?? ''
          // 0.72: the line broke in the middle of the answer, which begins anew.
          if (fields(update._meta).reset === true) said = ''
          if (content.type === 'text' && !MODE_NOTE.test(spoken)) said += spoken
          return []
        }
        case 'agent_thought_chunk':
          if (retrying || !RETRY_NOTE.test(text(fields(update.content).text) ?? '')) return []
          retrying = true
          return [{ kind: 'activity', text: ACP_COPY.retrying }]
        case 'tool_call':
        case 'tool_call_update': {
          const id = text(update.toolCallId)
          return id ? step(id, update) : []
        }
        case 'usage_update':
          measured = true
          return context(update.used)
        default:
          return []
      }
    },

    /** The answer to a "session/prompt", or a record with its error. A plain message is never refused for itself. */
    endTurn(answer: unknown, isPlain = true): AgentEvent[] {
      const { error, stopReason, _meta } = fields(answer)
      const events = flush()
      const answered = [last, summary].filter(Boolean).join('\n\n')
      last = ''
      summary = ''
      retrying = false
      shown.clear()
      // What it still refuses then stands in the program's record, such as a broken file that the agent has read.
      const isSpoilt = unfit && isPlain && isUnfit(error)
      unfit = isUnfit(error)
      if (error) {
        const result = turnResult(false, failureText(error))
        if (isSpoilt) return [...events, { ...result, transcriptGone: true }]
        return [...events, isRefused(error) ? { ...result, refused: true } : result]
      }
      // Up to 0.61 the program tells only this sum over all model calls of the turn.
      if (!measured) events.push(...context(fields(fields(fields(_meta).quota).token_count).input_tokens))
      const ok = stopReason === 'end_turn'
      return [...events, turnResult(ok, ok ? answered : ACP_NOTE[String(stopReason)])]
    },
  }
}

const context = (tokens: unknown): AgentEvent[] =>
  typeof tokens === 'number' && tokens > 0 ? [{ kind: 'context', tokens }] : []

const turnResult = (ok: boolean, said = ''): AgentResult => ({
  kind: 'result',
  ok,
  text: said,
  error: null,
  resetsAt: null,
  answers: [],
})
