import { randomUUID } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'
import type { Answer, ModelInput, Piece } from './script'

/** The fields of the Claude program's requests that tests use. */
export interface ClaudeRequest {
  system: { text: string }[]
  messages: { role: string; content: string | Block[] }[]
}

interface Block {
  type: string
  text?: string
  content?: string | Block[]
  is_error?: boolean
}

const plainText = (content: string | Block[] = ''): string =>
  typeof content === 'string' ? content : content.map((block) => block.text ?? '').join('')

/** Text that the program itself adds to a message. */
const OWN_TEXT = /^(<system-reminder>|\[Image: source: )/

/** Finds the working folder, which the program states in the messages. */
const FOLDER = /^ - Primary working directory: (.+)$/m

/** Finds a prompt after a reminder in the same text. The program may put a reminder before the only prompt of a job. */
const BEHIND_REMINDER = /<\/system-reminder>\s+[^\s<]/

/**
 * Reads only the newest input, since every request repeats all earlier prompts, even those of failed and cancelled
 * turns.
 */
export const claudeInput = ({ messages }: ClaudeRequest): ModelInput => {
  const blocks: Block[] = messages
    .filter(({ role }) => role === 'user')
    .flatMap(({ content }) => (typeof content === 'string' ? [{ type: 'text', text: content }] : content))
  const promptIndex = blocks.findLastIndex(({ type, text = '' }) => type === 'text' && !OWN_TEXT.test(text))
  const cwd = FOLDER.exec(messages.map(({ content }) => plainText(content)).join('\n'))?.[1]
  const results = blocks.slice(promptIndex + 1).filter(({ type }) => type === 'tool_result')
  return {
    text: (blocks[promptIndex] ?? blocks.findLast(({ text = '' }) => BEHIND_REMINDER.test(text)))?.text ?? '',
    results: results.map(({ content }) => plainText(content)),
    ...(cwd && { cwd }),
    ...(results.at(-1)?.is_error && { failed: true }),
  }
}

/** The vendor's error for a subscription that has reached its limit. */
export const limitReached = (until: number): Answer => ({
  status: 429,
  error: 'limited',
  headers: {
    'anthropic-ratelimit-unified-status': 'rejected',
    'anthropic-ratelimit-unified-representative-claim': 'five_hour',
    'anthropic-ratelimit-unified-reset': String(Math.round(until / 1000)),
  },
})

export const sendToClaude = async (response: ServerResponse, answer: Answer): Promise<void> => {
  if (typeof answer === 'object' && 'status' in answer) {
    const error = { type: 'error', error: { type: 'api_error', message: answer.error } }
    response
      .writeHead(answer.status, { 'content-type': 'application/json', ...answer.headers })
      .end(JSON.stringify(error))
    return
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  for await (const { type, ...data } of streamEvents([answer].flat())) {
    if (response.destroyed) return
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`)
  }
  response.end()
}

const usage = { input_tokens: 100, output_tokens: 10 }

/** Converts a reply to the events of the streaming protocol. Consecutive texts become one block. */
async function* streamEvents(pieces: Piece[]): AsyncGenerator<{ type: string; [field: string]: unknown }> {
  const message = { id: `msg_${randomUUID()}`, type: 'message', role: 'assistant', model: 'scripted', usage }
  yield {
    type: 'message_start',
    message: { ...message, content: [], stop_reason: null, stop_sequence: null },
  }
  let stop_reason = 'end_turn'
  let index = 0
  let inText = false
  for (const piece of pieces) {
    if (typeof piece === 'string') {
      if (!inText) yield { type: 'content_block_start', index, content_block: { type: 'text', text: '' } }
      inText = true
      yield { type: 'content_block_delta', index, delta: { type: 'text_delta', text: piece } }
    } else if ('pause' in piece) {
      await pause(piece.pause, undefined, { ref: false })
    } else {
      if (inText) yield { type: 'content_block_stop', index: index++ }
      inText = false
      stop_reason = 'tool_use'
      const content_block = { type: 'tool_use', id: `toolu_${randomUUID()}`, name: piece.tool, input: {} }
      yield { type: 'content_block_start', index, content_block }
      const partial_json = JSON.stringify(piece.input)
      yield { type: 'content_block_delta', index, delta: { type: 'input_json_delta', partial_json } }
      yield { type: 'content_block_stop', index: index++ }
    }
  }
  if (inText) yield { type: 'content_block_stop', index }
  yield { type: 'message_delta', delta: { stop_reason, stop_sequence: null }, usage }
  yield { type: 'message_stop' }
}
