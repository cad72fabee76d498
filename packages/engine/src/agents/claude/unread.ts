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

/**
 * The messages for the program of a conversation that goes on, without those that an earlier one has read. By itself
 * the program leaves out what its record has, but of several messages read at once it knows only the last.
 */
export async function* unread(
  input: AsyncIterable<UserMessage>,
  options: AgentChildOptions,
  events: Channel<AgentEvent>,
): AsyncGenerator<UserMessage> {
  let read: Promise<Set<string>> | undefined
  for await (const message of input) {
    const { uuid: id } = message
    // Not before the first message: until then an earlier program may still be ending.
    read ??= latestRead(options)
    if (id && (await read).has(id)) events.push({ kind: 'read-before', id })
    else yield message
  }
}

/** Ids in the end of the record. Its notes about messages that waited tell of some that were never read. */
const latestRead = async (options: AgentChildOptions): Promise<Set<string>> => {
  const { CLAUDE_CONFIG_DIR: configDir } = childEnvironment(options, process.env)
  const file =
    options.resume && (await openTranscript(configDir || join(homedir(), '.claude'), options.resume))
  if (!file) return new Set()
  try {
    const { size } = await file.stat()
    const length = Math.min(size, TAIL_BYTES)
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
    const lines = buffer.toString('latin1').split('\n')
    const told = lines.filter((line) => !line.startsWith('{"type":"queue-operation"'))
    return new Set(told.flatMap((line) => line.match(UUID) ?? []))
  } finally {
    await file.close()
  }
}
