import { type Fields, fields, records, text, texts } from '@pelmoria/contract'
import { accountError } from '../account-error'
import type { AgentEvent } from '../agent'
import { secondsToMs } from '../epoch-seconds'
import { failureText, isBlocked, isNoUsageLimit } from './failure-text'
import { CallResults } from './pending-calls'
import { systemEvents } from './system-events'

const GONE = /^No conversation found with session ID: \S+$/
/**
 * The program sends this prompt to the agent when an answer exceeds the output limit. The next message continues the
 * text exactly where it was cut.
 */
const CONTINUE_PROMPT = /^Output token limit hit\. Resume directly/

/** Converts the messages of one Claude child into agent events. Unknown messages give no events. */
export const createNormalizer = (): ((message: unknown) => AgentEvent[]) => {
  const calls = new CallResults()
  const begun = new Set<string>()
  /** Whether the agent is working on a wake-up that it had scheduled. */
  let planned = false
  /** The latest error of the running turn, and when a reached limit is reset. Cleared with the turn's result. */
  let turnError: { error?: string; resetsAt?: number | null } = {}
  /**
   * The text of the agent's latest message. `textBeforeLimit` is the part before an output limit, which is missing in
   * the program's result.
   */
  let said = ''
  let saidMessageId: unknown
  let textBeforeLimit = ''
  const resetText = () => {
    said = textBeforeLimit = ''
  }

  /**
   * Events for the state of a sent message. "completed" without "started": the program's record already held the
   * message.
   */
  const lifecycle = (id: string, { state, wakeup_source }: Fields): AgentEvent[] => {
    if (state === 'started') {
      begun.add(id)
      planned = text(wakeup_source) !== undefined
      return [{ kind: 'picked-up', id }]
    }
    if (state === 'cancelled') return [{ kind: 'withdrawn', id }]
    return state === 'completed' && !begun.delete(id) ? [{ kind: 'read-before', id }] : []
  }

  const rateLimit = (message: Fields): AgentEvent[] => {
    const info = fields(message.rate_limit_info)
    const resetsAt = secondsToMs(info.resetsAt)
    if (info.status === 'rejected') turnError = { error: turnError.error ?? 'rate_limit', resetsAt }
    return [{ kind: 'rate-limit', status: text(info.status) ?? '', resetsAt }]
  }

  const assistant = (message: Fields): AgentEvent[] => {
    calls.record(message)
    if (message.parent_tool_use_id) return []
    const error = text(message.error)
    if (error) {
      turnError = {
        error,
        resetsAt: secondsToMs(fields(message.quotaLimits).resetsAt) ?? turnError.resetsAt,
      }
    }
    const { id, content, usage } = fields(message.message)
    if (!Array.isArray(content)) return []
    const tokens = contextTokens(fields(usage))
    return [
      ...(tokens ? [{ kind: 'context', tokens } as const] : []),
      ...records(content).flatMap((block): AgentEvent[] => {
        if (block.type === 'tool_use') {
          resetText()
          const tool = { name: text(block.name) ?? '', input: block.input }
          return [{ kind: 'activity', tool }]
        }
        const words = block.type === 'text' && !error && text(block.text)
        if (!words) return []
        // A new message, or a retry of the last one, replaces the text since the last output limit.
        if (saidMessageId !== id) said = textBeforeLimit
        saidMessageId = id
        said += (said === textBeforeLimit ? '' : '\n\n') + words
        return [{ kind: 'assistant-text', text: said }]
      }),
    ]
  }

  /** Handles results of tool calls, and prompts that the program itself sends to the agent. */
  const user = (message: Fields): AgentEvent[] => {
    const [block] = records(fields(message.message).content)
    const isPrompt = message.isSynthetic === true && !message.parent_tool_use_id
    if (isPrompt && CONTINUE_PROMPT.test(text(block?.text) ?? '')) textBeforeLimit = said
    return calls.events(message)
  }

  const result = (message: Fields): AgentEvent[] => {
    const answer = text(message.result) ?? ''
    const clean = message.subtype === 'success' && message.is_error !== true
    const code = text(message.error) ?? (clean ? undefined : turnError.error)
    const isUnrelatedToLogin = isBlocked(answer) || (code === 'rate_limit' && isNoUsageLimit(answer))
    const error = !clean && isUnrelatedToLogin ? 'other' : accountError(code, answer)
    const command = text(message.local_command)
    const resetsAt =
      error === 'rate_limit' ? (secondsToMs(message.resetsAt) ?? turnError.resetsAt ?? null) : null
    const whole = textBeforeLimit + answer
    turnError = {}
    resetText()
    return [
      {
        kind: 'result',
        ok: clean && error === null,
        text: clean ? whole : failureText(code, answer),
        error,
        resetsAt,
        answers: answeredMessages(message),
        ...(fields(message.origin).kind === 'task-notification' && { ownTurn: true }),
        ...(planned && { planned }),
        ...(command && { command }),
        ...(transcriptGone(message) && { transcriptGone: true }),
      },
    ]
  }

  const read = (message: Fields): AgentEvent[] => {
    switch (message.type) {
      case 'system':
        return systemEvents(message)
      case 'rate_limit_event':
        return rateLimit(message)
      case 'command_lifecycle': {
        const id = text(message.command_uuid)
        return id ? lifecycle(id, message) : []
      }
      case 'assistant':
        return assistant(message)
      case 'user':
        return user(message)
      case 'result':
        return result(message)
      default:
        return []
    }
  }

  return (message) => {
    try {
      return read(fields(message))
    } catch {
      return [] // An unreadable message must not end the conversation.
    }
  }
}

/** The size of the agent's context: all input tokens of the latest model call. */
const contextTokens = (usage: Fields): number =>
  [usage.input_tokens, usage.cache_read_input_tokens, usage.cache_creation_input_tokens]
    .filter((count): count is number => Number.isFinite(count) && (count as number) > 0)
    .reduce((sum, count) => sum + count, 0)

const answeredMessages = (message: Fields): string[] => {
  const ids = texts(message.user_message_uuids)
  const latest = text(message.user_message_uuid)
  return latest && !ids.includes(latest) ? [latest, ...ids] : ids
}

/**
 * Whether the conversation to resume no longer exists. The program then ends without a turn and with only this error.
 */
const transcriptGone = ({ subtype, is_error, num_turns, errors }: Fields): boolean =>
  subtype === 'error_during_execution' &&
  is_error === true &&
  num_turns === 0 &&
  Array.isArray(errors) &&
  errors.length === 1 &&
  GONE.test(String(errors[0]))
