import { type Fields, fields, isRecord, records, text } from '@pelmoria/contract'
import type { AgentEvent } from '../agent'
import { TODO_CHANGES, todoOp } from '../todos'

const MAX_CALLS = 50
const FILE_WRITE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'NotebookEdit']

interface Call {
  name: string
  input: unknown
  /** Whether a sub-agent made the call. */
  sub: boolean
}

interface Answered {
  id: string
  call: Call
  content: unknown
  isError: boolean
}

/** Tool calls without a result yet. Some results never come, so the oldest call is dropped when there are too many. */
class PendingCalls {
  private readonly calls = new Map<string, Call>()

  add(id: string, call: Call): void {
    const [oldest] = this.calls.keys()
    if (oldest && this.calls.size >= MAX_CALLS) this.calls.delete(oldest)
    this.calls.set(id, call)
  }

  /** Removes and returns the calls that these tool results answer. */
  takeAnswered(blocks: Fields[]): Answered[] {
    return blocks.flatMap((block) => {
      const id = text(block.tool_use_id)
      const call = id && block.type === 'tool_result' ? this.calls.get(id) : undefined
      if (!id || !call) return []
      this.calls.delete(id)
      return { id, call, content: block.content, isError: block.is_error === true }
    })
  }
}

/** Matches tool calls with their results, and returns the events of those that matter to the conversation. */
export class CallResults {
  private readonly todos = new PendingCalls()
  private readonly mcp = new PendingCalls()
  private readonly writes = new PendingCalls()
  /** Calls of the main agent's latest message that are still running. */
  private readonly running = new Set<string>()
  private latest: unknown

  /** Records the tool calls of an assistant message. */
  record(message: Fields): void {
    const sub = Boolean(message.parent_tool_use_id)
    const { id: messageId } = fields(message.message)
    // A new message means that all earlier calls are over, even if their results never came.
    if (!sub && messageId !== this.latest) this.running.clear()
    if (!sub) this.latest = messageId
    for (const block of contentBlocks(message)) {
      const id = text(block.id)
      const name = text(block.name)
      if (block.type !== 'tool_use' || !id || !name) continue
      if (!sub) this.running.add(id)
      if (TODO_CHANGES.includes(name)) this.todos.add(id, { name, input: block.input, sub })
      else if (FILE_WRITE_TOOLS.includes(name)) this.writes.add(id, { name, input: block.input, sub })
      else if (name.startsWith('mcp__') && !sub) this.mcp.add(id, { name, input: block.input, sub })
    }
  }

  /** Returns the events of the tool results in a user message. */
  events(message: Fields): AgentEvent[] {
    const blocks = contentBlocks(message)
    const todos = todoEvents(this.todos.takeAnswered(blocks), message.tool_use_result)
    const mcp = message.parent_tool_use_id ? [] : this.mcp.takeAnswered(blocks)
    const ended = blocks.filter(({ tool_use_id }) => this.running.delete(String(tool_use_id)))
    return [
      ...(ended.length > 0 && this.running.size === 0 ? [{ kind: 'tools-done' } as const] : []),
      ...todos,
      ...mcpEvents(mcp, message.tool_use_result),
      ...writeEvents(this.writes.takeAnswered(blocks), message.tool_use_result),
    ]
  }
}

const contentBlocks = (message: Fields): Fields[] => records(fields(message.message).content)

/**
 * A message has only one structured result. If it answers several calls, or a call of a sub-agent, that result is not
 * used, and the task list has to be read again.
 */
const todoEvents = (answered: Answered[], result: unknown): AgentEvent[] =>
  answered.flatMap(({ call, isError }): AgentEvent[] => {
    if (call.sub || answered.length > 1) {
      return isError || call.name === 'TaskList' ? [] : [{ kind: 'todos', op: { type: 'touched' } }]
    }
    const op = todoOp(call.name, call.input, result, isError)
    return op ? [{ kind: 'todos', op }] : []
  })

/**
 * One event for each file that was written. If only one call was answered, prefers the path in `result`, since the
 * person may have changed the one in the call.
 */
const writeEvents = (answered: Answered[], result: unknown): AgentEvent[] =>
  answered.flatMap(({ call, isError }) => {
    const { file_path, notebook_path } = fields(call.input)
    const written = answered.length === 1 ? text(fields(result).filePath) : undefined
    const path = written ?? text(file_path) ?? text(notebook_path)
    return path && !isError ? [{ kind: 'file-touched', path }] : []
  })

/**
 * After several calls it is unclear to which of them the structured result belongs, so each gets the content of its own
 * block.
 */
const mcpEvents = (answered: Answered[], result: unknown): AgentEvent[] =>
  answered.map(({ id, call, content, isError }) => ({
    kind: 'mcp-result',
    id,
    tool: call.name,
    input: call.input,
    result: answered.length === 1 && isRecord(result) ? result : { content },
    isError,
  }))
