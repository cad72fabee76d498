import { type Fields, fields, isRecord, records, text } from '@pelmoria/contract'
import type { AgentEvent } from '../agent'
import { TODO_CHANGES, todoOp } from '../todos'

const MAX_CALLS = 50
const FILE_WRITE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'NotebookEdit']

interface Call {
  name: string
  input: unknown
  /** Made by a sub-agent. */
  sub: boolean
}

interface Answered {
  id: string
  call: Call
  content: unknown
  isError: boolean
}

/** Tool calls whose results are still to come. The oldest makes room, since some results never come. */
class PendingCalls {
  private readonly calls = new Map<string, Call>()

  add(id: string, call: Call): void {
    const [oldest] = this.calls.keys()
    if (oldest && this.calls.size >= MAX_CALLS) this.calls.delete(oldest)
    this.calls.set(id, call)
  }

  /** Takes out the calls that a message's tool results answer. */
  answered(blocks: Fields[]): Answered[] {
    return blocks.flatMap((block) => {
      const id = text(block.tool_use_id)
      const call = id && block.type === 'tool_result' ? this.calls.get(id) : undefined
      if (!id || !call) return []
      this.calls.delete(id)
      return { id, call, content: block.content, isError: block.is_error === true }
    })
  }
}

/** Remembers the calls whose results mean something to the conversation, and gives their events. */
export class CallResults {
  private readonly todos = new PendingCalls()
  private readonly mcp = new PendingCalls()
  private readonly writes = new PendingCalls()
  /** The calls of the main agent's latest message that still run. */
  private readonly running = new Set<string>()
  private latest: unknown

  /** Notes the calls of an assistant message. */
  note(message: Fields): void {
    const sub = Boolean(message.parent_tool_use_id)
    const { id: messageId } = fields(message.message)
    // The agent speaks again only when its calls are over. Their results may never have come.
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

  /** The events of the tool results in a user message. */
  events(message: Fields): AgentEvent[] {
    const blocks = contentBlocks(message)
    const todos = todoEvents(this.todos.answered(blocks), message.tool_use_result)
    const mcp = message.parent_tool_use_id ? [] : this.mcp.answered(blocks)
    const ended = blocks.filter(({ tool_use_id }) => this.running.delete(String(tool_use_id)))
    return [
      ...(ended.length > 0 && this.running.size === 0 ? [{ kind: 'tools-done' } as const] : []),
      ...todos,
      ...mcpEvents(mcp, message.tool_use_result),
      ...writeEvents(this.writes.answered(blocks), message.tool_use_result),
    ]
  }
}

const contentBlocks = (message: Fields): Fields[] => records(fields(message.message).content)

/** The structured result stands beside the blocks and belongs to one call; with several, only a new reading helps. */
const todoEvents = (answered: Answered[], result: unknown): AgentEvent[] =>
  answered.flatMap(({ call, isError }): AgentEvent[] => {
    if (call.sub || answered.length > 1) {
      return isError || call.name === 'TaskList' ? [] : [{ kind: 'todos', op: { type: 'touched' } }]
    }
    const op = todoOp(call.name, call.input, result, isError)
    return op ? [{ kind: 'todos', op }] : []
  })

/** A write that the person declined, or that failed, has changed nothing. They may also have named another file. */
const writeEvents = (answered: Answered[], result: unknown): AgentEvent[] =>
  answered.flatMap(({ call, isError }) => {
    const { file_path, notebook_path } = fields(call.input)
    const written = answered.length === 1 ? text(fields(result).filePath) : undefined
    const path = written ?? text(file_path) ?? text(notebook_path)
    return path && !isError ? [{ kind: 'file-touched', path }] : []
  })

const mcpEvents = (answered: Answered[], result: unknown): AgentEvent[] =>
  answered.map(({ id, call, content, isError }) => ({
    kind: 'mcp-result',
    id,
    tool: call.name,
    input: call.input,
    result: answered.length === 1 && isRecord(result) ? result : { content },
    isError,
  }))
