import path from 'node:path'
import type { ChatMessage, HandoffLink } from '@pelmoria/contract'
import { followsOthers, type SecretPaths } from '../../approvals'
import { cut } from '../../core'
import type { SessionState } from '../state/session-state'
import type { TurnEnd } from '../state/turn-record'
import { newMessage, showMessage, storeMessage } from '../turns/posting'
import { send } from '../turns/send'
import { setHandoff } from './handoff-state'
import { noteStats, openMarkerLines } from './note-figures'
import { handoffStartDone } from './owed-start'
import { HANDOFF_START } from './seed'
import { HANDOFF_COPY, HANDOFF_PROMPT, HANDOFF_REFUSALS } from './texts'
import { handoffVerdict } from './tool-limits'

/** Maximum length of a note; the rest is cut off. */
const NOTE_KEEP_CHARS = 6000

/** Asks the agent of a long conversation for the note with which the next one begins. */
export const startHandoff = (session: SessionState): void => {
  setHandoff(session, { status: 'writing', toKey: null })
  session.noteTurn = {
    userMsgs: 0,
    wrote: new Set(),
    denied: 0,
    openLinesBefore: openMarkerLines(session.cwd),
  }
  session.log('handoff.start', { tokens: session.historyState.contextTokens })
  // The note may quote untrusted text, and the next agent starts with it while nobody watches.
  const network = followsOthers(session.lastNetwork) ? 'exposed' : 'unattended'
  send(session, HANDOFF_PROMPT, { meta: { kind: 'handoff' }, tag: 'handoff', network })
}

/**
 * Why the agent may not use the tool while it writes the note, or null. Nobody watches that turn, so the person is not
 * asked.
 */
export const refuseInHandoff = (
  session: SessionState,
  tool: string,
  input: unknown,
  secrets: SecretPaths,
): string | null => {
  const { cwd, noteTurn, deps, turn } = session
  // Every later agent reads the lessons, so untrusted text must not get into them.
  const verdict =
    tool === 'Bash' && turn && followsOthers(turn.network)
      ? { ok: false as const, why: HANDOFF_REFUSALS.lesson }
      : handoffVerdict(tool, input, cwd, deps.handoff?.recordScript() ?? null, secrets)
  if (!verdict.ok) {
    if (noteTurn) noteTurn.denied++
    return verdict.why
  }
  if (verdict.file) {
    noteTurn?.wrote.add(path.relative(secrets.paths.real(cwd), verdict.file).replaceAll(path.sep, '/'))
  }
  return null
}

/** Called after every turn. Acts after the one that wrote the handoff note, and after the one that began with it. */
export const handoffTurnEnded = (session: SessionState, end: TurnEnd): void => {
  if (end.tag === HANDOFF_START) handoffStartDone(session)
  if (end.tag === 'handoff' && session.handoff?.status === 'writing') finishNoteTurn(session, end)
}

/** After the note turn: continues in a new conversation, or tells the person that the handoff failed. */
const finishNoteTurn = (session: SessionState, { status, answer }: TurnEnd): void => {
  const note = cleanNote(answer ?? '')
  const opened =
    status === 'done' && note !== '' ? openNextConversation(session, cut(note, NOTE_KEEP_CHARS)) : null
  const outcome = opened ?? storeFailure(session)
  logNote(session, note, outcome.meta?.handoff)
  session.noteTurn = null
  showMessage(session, outcome)
  session.refreshView()
  if (outcome.meta?.handoff) session.deps.handoff?.begin(session.key, outcome.meta.handoff.key)
}

/** Marks the handoff as failed, since the application ended before the note was written. */
export const failInterruptedHandoff = (session: SessionState): void => {
  const outcome = storeFailure(session)
  session.log('handoff.cut-by-restart', {})
  showMessage(session, outcome)
  session.refreshView()
}

/** Removes the agent's introduction before the first heading. */
const cleanNote = (answer: string): string => {
  const text = answer.trim()
  return text.slice(Math.max(0, text.search(/^## /m)))
}

/** One transaction, so that a kill never leaves the handoff stored in only one of the two conversations. */
const openNextConversation = (session: SessionState, note: string): ChatMessage | null => {
  const { handoff, tables } = session.deps
  try {
    return tables.atomicallyNow(() => {
      const next = handoff?.open(session.key, note)
      return next ? storeOutcome(session, next) : null
    })
  } catch (error) {
    session.log('handoff.open-failed', { error: String(error) })
    return null
  }
}

const storeFailure = (session: SessionState): ChatMessage =>
  session.deps.tables.atomically(() => storeOutcome(session, null))

/** Stores how the handoff ended, and the message about it for the person. */
const storeOutcome = (session: SessionState, next: HandoffLink | null): ChatMessage => {
  setHandoff(session, next ? { status: 'done', toKey: next.key } : { status: 'failed', toKey: null })
  const text = next ? HANDOFF_COPY.done(next.title) : HANDOFF_COPY.failed
  const message = newMessage(session, 'system', text, { kind: 'handoff', ...(next && { handoff: next }) })
  storeMessage(session, message)
  return message
}

const logNote = (session: SessionState, note: string, next?: HandoffLink): void => {
  const { key, cwd, historyState, noteTurn } = session
  session.log('handoff', {
    from: key,
    to: next?.key ?? null,
    tokens: historyState.contextTokens,
    ...noteStats(note, cwd),
    cut: note.length > NOTE_KEEP_CHARS,
    status: next ? 'done' : 'failed',
    userMsgDuring: noteTurn?.userMsgs,
    wrote: [...(noteTurn?.wrote ?? [])],
    denied: noteTurn?.denied,
    openLinesBefore: noteTurn?.openLinesBefore,
    openLinesAfter: openMarkerLines(cwd),
  })
}
