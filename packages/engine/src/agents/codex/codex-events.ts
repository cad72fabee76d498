import { type Fields, fields, records, text } from '@pelmoria/contract'
import type { AgentEvent } from '../agent'
import { commandCall, type ToolCall } from '../command-call'
import { failureText } from './failure-text'
import { type FileEntry, fileCall, itemFiles } from './file-changes'
import { CODEX_COPY } from './texts'

export interface CodexEvents {
  onNotification(method: string, params: unknown): AgentEvent[]
  /** The files of an unfinished file change; undefined if the change is unknown. */
  fileChangePaths(itemId: string): FileEntry[] | undefined
  /** What Codex has asked the person during the turn; empty if nothing. */
  question(): string
}

/**
 * Converts notifications of Codex into agent events. Sub-agents use the same connection with threads of their own:
 * their steps are shown, but their messages neither answer nor end the turn.
 */
export const codexEvents = (threadId: string): CodexEvents => {
  const changes = new Map<string, FileEntry[]>()
  let messages: Fields[] = []
  /** Paths of the pictures that Codex has generated in this turn. */
  let pictures: string[] = []
  let retryShown = false

  const activity = ({ tool, input }: ToolCall): AgentEvent => ({
    kind: 'activity',
    tool: { name: tool, input },
  })

  const changeStarted = (item: Fields): AgentEvent[] => {
    const { files, complete } = itemFiles(item)
    const id = text(item.id)
    // If some files are not named, store none: the approval then always asks the person.
    if (id) changes.set(id, complete ? files : [])
    return files.map(({ path, kind }) => activity(fileCall({ path, kind })))
  }

  /** Reports the changed files. A declined or failed change has changed none. */
  const changeCompleted = (item: Fields): AgentEvent[] => {
    changes.delete(String(item.id))
    if (item.status !== 'completed') return []
    return itemFiles(item).files.map(({ path }) => ({ kind: 'file-touched', path }))
  }

  const itemStarted = (item: Fields): AgentEvent[] => {
    if (item.type === 'fileChange') return changeStarted(item)
    if (item.type === 'commandExecution') {
      const call = commandCall(item.command, item.commandActions)
      return call ? [activity(call)] : []
    }
    if (item.type === 'imageGeneration') return [{ kind: 'activity', text: CODEX_COPY.drawing }]
    const [server, tool] = [text(item.server), text(item.tool)]
    if (item.type !== 'mcpToolCall' || !server || !tool) return []
    return [activity({ tool: `mcp__${server}__${tool}`, input: fields(item.arguments) })]
  }

  const itemCompleted = (item: Fields): AgentEvent[] => {
    const [message, query, path] = [text(item.text), text(item.query), text(item.savedPath)]
    if (item.type === 'agentMessage' && message) {
      messages.push(item)
      return [{ kind: 'assistant-text', text: message }]
    }
    // The query is known only when the search has ended.
    if (item.type === 'webSearch' && query) return [activity({ tool: 'WebSearch', input: { query } })]
    if (item.type !== 'imageGeneration' || !path) return []
    pictures.push(path)
    return [{ kind: 'file-touched', path }]
  }

  const turnCompleted = ({ status, items, error }: Fields): AgentEvent[] => {
    changes.clear()
    const ok = status === 'completed'
    const failure = failureText(
      fields(error).codexErrorInfo,
      text(fields(error).message) ?? text(error) ?? '',
    )
    const answer = () =>
      withPictures(
        joinParagraphs([earlyText(messages), answerOf([...records(items), ...messages])]),
        pictures,
      )
    const result = { ok, text: ok ? answer() : failure }
    return [{ kind: 'result', ...result, error: null, resetsAt: null, answers: [] }]
  }

  return {
    fileChangePaths: (itemId) => changes.get(itemId),
    question: () => (messages.some(isQuestion) ? earlyText(messages) : ''),

    onNotification(method, params) {
      const { threadId: from, item: itemField, turn, tokenUsage } = fields(params)
      const item = fields(itemField)
      if (method === 'item/started') return itemStarted(item)
      if (method === 'item/completed' && item.type === 'fileChange') return changeCompleted(item)
      // Sub-agents have threads of their own. Only their activity above is shown.
      if ((text(from) ?? threadId) !== threadId) return []

      switch (method) {
        case 'error':
          // Codex retries for as long as there is no network. Only the first retry is shown.
          if (fields(params).willRetry !== true || retryShown) return []
          retryShown = true
          return [{ kind: 'activity', text: CODEX_COPY.waiting }]
        case 'turn/started':
          messages = []
          pictures = []
          retryShown = false
          return [{ kind: 'running' }]
        case 'thread/tokenUsage/updated': {
          const tokens = fields(fields(tokenUsage).last).inputTokens
          return Number.isFinite(tokens) ? [{ kind: 'context', tokens: tokens as number }] : []
        }
        case 'item/completed':
          return itemCompleted(item)
        case 'turn/completed':
          return turnCompleted(fields(turn))
        default:
          return []
      }
    },
  }
}

const joinParagraphs = (texts: unknown[]): string => texts.filter(Boolean).join('\n\n')

/**
 * Whether Codex sent the message to the person before its answer. The application shows only the answer, so these
 * messages are put at its beginning.
 */
const isSentEarly = ({ delivery, phase }: Fields): boolean =>
  delivery === 'async' || phase === 'partial_answer'

const earlyText = (messages: Fields[]): string =>
  joinParagraphs(messages.filter(isSentEarly).map((one) => one.text))

/**
 * Some models ask without a question mark, like "로그인해 주세요" (please log in). "기다려 주세요" (please wait) is no question:
 * Codex continues by itself.
 */
const ASKS = /\?|(?:로그인|입력|선택|허용|승인|눌러|골라)[을를]? ?(?:해 ?)?주세요/

const isQuestion = ({ delivery, questions, text: messageText }: Fields): boolean =>
  delivery === 'async' && (records(questions).length > 0 || ASKS.test(String(messageText)))

/** The turn's final message. Not every model marks it as final. */
const answerOf = (messages: Fields[]): string => {
  const spoken = messages.filter((one) => one.type === 'agentMessage' && text(one.text) && !isSentEarly(one))
  const last = (isAnswer: (phase: unknown) => boolean) => spoken.findLast(({ phase }) => isAnswer(phase))
  return text((last((phase) => phase === 'final_answer') ?? last((phase) => !text(phase)))?.text) ?? ''
}

/** Codex's own interface shows generated pictures beside the answer. Ours shows only the text, so add them to it. */
const withPictures = (answer: string, pictures: readonly string[]): string => {
  if (/!\[[^\]]*\]\(/.test(answer)) return answer
  const shown = pictures.map(
    (path) => `![그림](<${/^[a-z]:/i.test(path) ? path.replaceAll('\\', '/') : path}>)`,
  )
  return joinParagraphs([answer, ...shown])
}
