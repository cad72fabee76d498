import { stricter, type TurnOrigin } from '../../approvals'
import { handoffStartDone } from '../handoff/owed-start'
import { HANDOFF_START } from '../handoff/seed'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'

/**
 * Keeps a message until its agent has taken it up, whatever happens to this process. What the person wrote is
 * kept as a held message, and carrying on cut work as the running turn that it is going to be. Other senders
 * see to their own messages.
 */
export const keepHeld = (
  session: SessionState,
  { msgId, text, tag, network, sticky, resume }: HeldMessage,
): void => {
  const { key, deps, ownerTags } = session
  if (resume) deps.tables.turns.begin(key, { id: msgId, tag, network }, deps.clock.now())
  else if (network === false && tag === null && !sticky) {
    deps.tables.held.keep(key, msgId, text, ownerTags.get(msgId) ?? [])
  }
}

/** The message no longer shows as waiting. With `move` it takes its place at the end of the transcript. */
export const unqueue = (session: SessionState, msgId: string, move = true): void => {
  const { key, deps, queued } = session
  const message = queued.get(msgId)
  if (!message) return
  queued.delete(msgId)
  const ts = move ? Math.max(deps.clock.now(), message.ts) : message.ts
  if (move) deps.tables.messages.moveToEnd(msgId, ts)
  deps.emit({ type: 'message', sessionKey: key, message: { ...message, ts } })
}

/** What an agent that is gone had not taken up of the messages for the running turn begins turns of its own. */
export const holdSteered = (session: SessionState): void => {
  session.heldTexts.unshift(...session.steeredMsgs.values())
  session.steeredMsgs.clear()
}

/** The agent will not read this message for the running turn any more, so it waits like others. */
export const holdAgain = (session: SessionState, sentId: string): void => {
  const { heldTexts, steeredMsgs } = session
  const steered = steeredMsgs.get(sentId)
  if (!steered) return
  steeredMsgs.delete(sentId)
  session.turn?.sent.delete(sentId)
  heldTexts.unshift(steered)
  session.emitPhase()
}

/** The agent has the messages that it knows by these ids, so a restart need not bring them again. */
export const takenUp = (session: SessionState, sentIds: Iterable<string>): void => {
  const { turn, steeredMsgs, deps } = session
  for (const sentId of sentIds) {
    const steered = steeredMsgs.get(sentId)
    if (steered) {
      steeredMsgs.delete(sentId)
      session.ownerTags.delete(steered.msgId)
      if (turn) {
        turn.userText = [turn.userText, steered.text].filter(Boolean).join('\n\n')
        turn.images = [...turn.images, ...steered.images]
      }
      deps.tables.held.remove(steered.msgId)
      unqueue(session, steered.msgId)
    } else if (turn?.sent.has(sentId)) {
      deps.tables.held.remove(turn.id)
    }
  }
}

/** Gives up a waiting message, which stays in the transcript as a plain one. */
export const forgetHeld = (session: SessionState, { msgId, resume, tag }: HeldMessage): void => {
  const { tables, clock } = session.deps
  if (tag === HANDOFF_START) handoffStartDone(session)
  if (resume) tables.turns.end(msgId, 'interrupted', clock.now())
  tables.held.remove(msgId)
  session.ownerTags.delete(msgId)
  unqueue(session, msgId, false)
}

/** Withdraws a held message. */
export const dropHeld = (session: SessionState, msgId: string): boolean => {
  const held = session.heldTexts.find((one) => one.msgId === msgId)
  if (!held) return false
  session.heldTexts = session.heldTexts.filter((one) => one !== held)
  forgetHeld(session, held)
  session.waitingSlot &&= session.held > 0
  session.emitPhase()
  session.refreshView()
  return true
}

/** Makes a held message act for someone less trusted. */
export const raiseHeld = (session: SessionState, msgId: string, network: TurnOrigin): void => {
  const held = session.heldTexts.find((one) => one.msgId === msgId)
  if (held) held.network = stricter(held.network, network)
}
