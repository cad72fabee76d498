import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AgentChildOptions, AgentEvent } from '../agent'
import type { Channel } from '../channel'
import { childEnvironment } from './child-options'
import type { UserMessage } from './kit'
import { openTranscript } from './transcript'

/** What a program read in its last moments stands near the end of its record. */
const TAIL_BYTES = 4 * 1024 * 1024
const UUID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g
/** Each tells whether the agent was to plan only from there on. */
const MODE_MARK = /"type":"(plan_mode|plan_mode_exit)"|"permissionMode":"(\w+)"/g

/**
 * The messages for the program of a conversation that goes on, without those that an earlier one has read. By itself
 * the program leaves out what its record has, but of several messages read at once it knows only the last. Nor does it
 * know that the agent was still planning: `plan` tells it, or the agent would carry out a plan that nobody has approved.
 */
export async function* unread(
  input: AsyncIterable<UserMessage>,
  options: AgentChildOptions,
  events: Channel<AgentEvent>,
  plan: () => Promise<unknown>,
): AsyncGenerator<UserMessage> {
  let read: Set<string> | undefined
  for await (const message of input) {
    const { uuid: id } = message
    if (!read) {
      // Not before the first message: until then an earlier program may still be ending.
      const latest = await latestPart(options)
      read = latest.read
      if (latest.planning) await plan().catch(() => {}) // It goes on, and the conversation with it.
    }
    if (id && read.has(id)) events.push({ kind: 'read-before', id })
    else yield message
  }
}

/** What the end of the record tells. Its notes about messages that waited name some that were never read. */
const latestPart = async (options: AgentChildOptions): Promise<{ read: Set<string>; planning: boolean }> => {
  const { CLAUDE_CONFIG_DIR: configDir } = childEnvironment(options, process.env)
  const file =
    options.resume && (await openTranscript(configDir || join(homedir(), '.claude'), options.resume))
  if (!file) return { read: new Set(), planning: false }
  try {
    const { size } = await file.stat()
    const length = Math.min(size, TAIL_BYTES)
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
    const text = buffer.toString('latin1')
    const told = text.split('\n').filter((line) => !line.startsWith('{"type":"queue-operation"'))
    const [, note, mode] = [...text.matchAll(MODE_MARK)].at(-1) ?? []
    return {
      read: new Set(told.flatMap((line) => line.match(UUID) ?? [])),
      planning: note === 'plan_mode' || mode === 'plan',
    }
  } finally {
    await file.close()
  }
}
