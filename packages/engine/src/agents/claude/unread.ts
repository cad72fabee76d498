import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AgentChildOptions, AgentEvent } from '../agent'
import type { Channel } from '../channel'
import { childEnvironment } from './child-options'
import type { UserMessage } from './kit'
import { openTranscript } from './transcript'

/** How many bytes at the end of the program's transcript are searched for the messages that it has read. */
const TAIL_BYTES = 4 * 1024 * 1024
const UUID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g
/** The last match shows whether the agent is in plan mode. */
const MODE_MARK = /"type":"(plan_mode|plan_mode_exit)"|"permissionMode":"(\w+)"/g

/**
 * Passes on the messages for a resumed conversation, except those that an earlier program has read. The new program
 * recognises only the last of several that were read together. It has also forgotten plan mode: `plan` sets that again,
 * or the agent would carry out a plan without approval.
 */
export async function* skipReadMessages(
  input: AsyncIterable<UserMessage>,
  options: AgentChildOptions,
  events: Channel<AgentEvent>,
  plan: () => Promise<unknown>,
): AsyncGenerator<UserMessage> {
  let read: Set<string> | undefined
  for await (const message of input) {
    const { uuid: id } = message
    if (!read) {
      // Read at the first message, not earlier: the previous program may still be writing the record.
      const latest = await readEnd(options)
      read = latest.read
      if (latest.planning) await plan().catch(() => {}) // if this fails, the conversation continues in normal mode
    }
    if (id && read.has(id)) events.push({ kind: 'read-before', id })
    else yield message
  }
}

/**
 * Reads message ids and plan mode from the end of the record. Skips "queue-operation" lines, since they also name
 * messages that were never read.
 */
const readEnd = async (options: AgentChildOptions): Promise<{ read: Set<string>; planning: boolean }> => {
  const { CLAUDE_CONFIG_DIR: configDir } = childEnvironment(options, process.env)
  const file =
    options.resume && (await openTranscript(configDir || join(homedir(), '.claude'), options.resume))
  if (!file) return { read: new Set(), planning: false }
  try {
    const { size } = await file.stat()
    const length = Math.min(size, TAIL_BYTES)
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
    const text = buffer.toString('latin1')
    const readLines = text.split('\n').filter((line) => !line.startsWith('{"type":"queue-operation"'))
    const [, note, mode] = [...text.matchAll(MODE_MARK)].at(-1) ?? []
    return {
      read: new Set(readLines.flatMap((line) => line.match(UUID) ?? [])),
      planning: note === 'plan_mode' || mode === 'plan',
    }
  } finally {
    await file.close()
  }
}
