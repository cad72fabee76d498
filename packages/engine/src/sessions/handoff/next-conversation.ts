/*
 * Writes a handoff note into the row and the history of the conversation that continues another,
 * and returns the link to it. The agent's seed and the message for the person are worded
 * separately.
 */
import type { HandoffLink } from '@pelmoria/contract'
import { cut } from '../../core'
import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { newMessage } from '../turns/posting'
import { HANDOFF_COPY, handoffSeed } from './texts'

const TITLE_MAX = 60

/** Stores the note with which a new conversation continues another one. */
export const acceptHandoff = (
  key: string,
  from: SessionState,
  note: string,
  startsNow: boolean,
): HandoffLink => {
  const { messages, sessions } = from.deps.tables
  const earlier = from.title ?? SESSION_TEXTS.untitled
  // The earlier title is cut before the addition, so the stored title can be longer than 60
  // characters.
  const title = HANDOFF_COPY.continued(cut(earlier, TITLE_MAX))
  sessions.update(key, {
    title,
    beta: Number(from.betaOn),
    handoff_note: handoffSeed(note, earlier),
    handoff_autostart: startsNow ? 1 : null,
  })
  const text = `${HANDOFF_COPY.arrived(earlier, startsNow)}\n\n${note}`
  const handoff = { key: from.key, title: earlier }
  messages.add(key, newMessage(from, 'system', text, { kind: 'handoff', handoff }))
  return { key, title }
}
