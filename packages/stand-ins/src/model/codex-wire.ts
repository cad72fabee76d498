/*
 * Translates between Codex's HTTP requests and the terms of a script. A request is reduced to the
 * last prompt and the tool results that follow it, and the chosen answer goes back either as one
 * JSON error or as a stream of server-sent events. A generator produces these events, and tracks
 * which message is still open while it walks through the pieces. The program finds the server
 * through the configuration written here, so that must exist before the program starts.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Answer, ModelInput, Piece } from './script'

/** The fields of Codex's requests that tests use. */
export interface CodexRequest {
  input: Item[]
}

interface Item {
  type: string
  role?: string
  content?: { text?: string }[]
  output?: string | { text?: string }[]
}

/** Text that Codex itself puts before the person's message. */
const OWN_TEXT = /^(<|# AGENTS\.md)/

const plainText = (content: string | { text?: string }[] = ''): string =>
  typeof content === 'string' ? content : content.map(({ text = '' }) => text).join('')

/** Reads only the newest input, since every request repeats all earlier messages. */
export const codexInput = ({ input }: CodexRequest): ModelInput => {
  // Tool outputs have no user role, so they can't be taken for the prompt. For a user item
  // "<env>", a user item "go", a call and its output, the index is 1 and there is one result.
  // Without any prompt the index is -1: the text is empty and the slice starts at 0, so it covers
  // all items.
  const promptIndex = input.findLastIndex(
    ({ role, content }) => role === 'user' && !OWN_TEXT.test(plainText(content)),
  )
  return {
    text: plainText(input[promptIndex]?.content),
    results: input
      .slice(promptIndex + 1)
      .filter(({ type }) => type.endsWith('_output'))
      .map(({ output }) => plainText(output)),
  }
}

export const sendToCodex = async (response: ServerResponse, answer: Answer): Promise<void> => {
  if (typeof answer === 'object' && 'status' in answer) {
    const error = { message: answer.error }
    response.writeHead(answer.status, { 'content-type': 'application/json' }).end(JSON.stringify({ error }))
    return
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  // A single piece becomes a list of one, and a list stays as it is.
  for await (const event of streamEvents([answer].flat())) {
    // Leaving the loop also ends the generator, so no further pauses or events follow once the
    // client has hung up.
    if (response.destroyed) return
    response.write(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`)
  }
  response.end()
}

const usage = {
  input_tokens: 100,
  input_tokens_details: { cached_tokens: 0 },
  output_tokens: 10,
  output_tokens_details: { reasoning_tokens: 0 },
  total_tokens: 110,
}

/** Converts a reply to the events of the streaming protocol. Consecutive texts become one message. */
async function* streamEvents(pieces: Piece[]): AsyncGenerator<{ type: string; [field: string]: unknown }> {
  const id = `resp_${randomUUID()}`
  yield { type: 'response.created', response: { id } }
  let message: ReturnType<typeof agentMessage> | undefined
  for (const piece of pieces) {
    if (typeof piece === 'string') {
      if (!message) {
        message = agentMessage()
        yield { type: 'response.output_item.added', item: message }
      }
      // The text grows in the same object that the "added" event carried. That event was already
      // serialized with an empty text when the generator resumes, while the "done" event will
      // contain the whole text.
      message.content[0].text += piece
      yield { type: 'response.output_text.delta', item_id: message.id, content_index: 0, delta: piece }
    } else if ('pause' in piece) {
      // The timer doesn't keep the process alive, so a long pause can't delay its exit.
      await pause(piece.pause, undefined, { ref: false })
    } else {
      // An open message must be completed before the tool call. Clearing it makes a later text
      // start a new message with its own ID.
      if (message) yield { type: 'response.output_item.done', item: message }
      message = undefined
      yield { type: 'response.output_item.done', item: toolCall(piece) }
    }
  }
  if (message) yield { type: 'response.output_item.done', item: message }
  yield { type: 'response.completed', response: { id, usage } }
}

const agentMessage = () => ({
  type: 'message',
  role: 'assistant',
  id: `msg_${randomUUID()}`,
  content: [{ type: 'output_text', text: '' }] as [{ type: string; text: string }],
})

const toolCall = ({ tool, input }: { tool: string; input: object }) => {
  const call_id = `call_${randomUUID()}`
  if (tool === 'tool_search')
    return { type: 'tool_search_call', call_id, execution: 'client', arguments: input }
  // The only tool whose input is plain text.
  if (tool === 'apply_patch') return { type: 'custom_tool_call', call_id, name: tool, ...input }
  // "files.read" gives the name "read" and the namespace "files". Without a dot the namespace is
  // undefined, and JSON.stringify omits it.
  const [name, namespace] = tool.split('.').reverse()
  return { type: 'function_call', call_id, name, namespace, arguments: JSON.stringify(input) }
}

/** Signs Codex in, and configures it to use only this server. */
export const writeCodexConfig = (codexHome: string, url: string): void => {
  mkdirSync(codexHome, { recursive: true })
  writeFileSync(join(codexHome, 'auth.json'), JSON.stringify({ OPENAI_API_KEY: 'fake' }))
  writeFileSync(
    join(codexHome, 'config.toml'),
    `
model = "gpt-5.5"
model_provider = "scripted"
check_for_update_on_startup = false
[analytics]
enabled = false
[features]
plugins = false
remote_plugin = false
apps = false
[model_providers.scripted]
name = "Scripted"
base_url = "${url}/v1"
wire_api = "responses"
requires_openai_auth = true
request_max_retries = 0
stream_max_retries = 0
`,
  )
}
