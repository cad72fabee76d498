/*
 * Joins a sub-agent's stored row with the records that its provider kept and shapes both into chat
 * messages. An unknown id throws, but records that cannot be read leave a transcript with just the
 * prompt. The records have no known type, so their parts go through the contract's helpers before
 * use.
 */
import { type ChatMessage, type Fields, fields, records, type SubagentView, text } from '@pelmoria/contract'
import type { SessionDeps } from '../session-deps'
import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { type Subagent, toSubagent } from './background-views'

/** A sub-agent with its prompt and everything that it did, as messages for a chat. */
export const subagentTranscript = async (
  session: SessionState,
  id: string,
): Promise<{ subagent: SubagentView; messages: ChatMessage[] }> => {
  const row = session.deps.tables.background.subagent(session.key, id)
  if (!row) throw new Error(SESSION_TEXTS.noSubagent)
  const found = toSubagent(row, session.liveChild)
  // Takes out the two fields that the list view does not have; the rest is returned as `subagent`.
  const { providerSessionId, prompt, ...subagent } = found
  return { subagent, messages: transcriptMessages(found, await recordsOf(session, found), session.deps) }
}

const recordsOf = async (session: SessionState, { id, providerSessionId }: Subagent): Promise<unknown> => {
  if (providerSessionId === null) return []
  try {
    // The `await` keeps a rejected read inside this `try`; returning the bare promise would carry
    // the failure past the `catch`.
    return await session.deps.readSubagent?.(providerSessionId, id)
  } catch (error) {
    session.log('subagent.read-failed', { id, error: String(error) })
    return []
  }
}

/**
 * All messages get the sub-agent's start time, so their order in the array, not `ts`, tells what
 * came first.
 */
const transcriptMessages = (
  { id, prompt, startedAt: ts }: Subagent,
  transcript: unknown,
  deps: SessionDeps,
): ChatMessage[] => [
  { id: `${id}:prompt`, role: 'user', text: prompt, ts },
  ...records(transcript).flatMap(({ type, uuid, message }) =>
    type !== 'assistant'
      ? []
      : records(fields(message).content).flatMap((block, place) => {
          // `place` also counts blocks that are left out: if the second of three is not shown, the
          // ids end in 0 and 2.
          const shown = shownBlock(block, deps)
          return shown ? { id: `${uuid}:${place}`, ...shown, ts } : []
        }),
  ),
]

/** Shows a text block as an answer, and a tool call as one line. Other blocks are left out. */
const shownBlock = (
  { type, text: words, name, input }: Fields,
  { toolSummary }: SessionDeps,
): Pick<ChatMessage, 'role' | 'text'> | null => {
  if (type === 'tool_use') return { role: 'system', text: toolSummary(text(name) ?? '', input) }
  return type === 'text' && text(words)?.trim() ? { role: 'assistant', text: String(words) } : null
}
