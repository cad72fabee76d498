import type { ImageRef } from '@pelmoria/contract'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'
import { RESUME_PROMPT } from '../texts'
import { readImages, withImagePaths } from './attached'
import { armQuiet } from './quiet-note'
import { isVerbatim } from './verbatim'

/**
 * Gives the running turn's agent a message; the answer is the agent's own id of it. What is just the stored message
 * `msgId` does not reach the agent twice, even if nobody learned that it has read it.
 */
export const toChild = (
  session: SessionState,
  text: string,
  images: readonly ImageRef[],
  msgId?: string,
  typed = session.turn?.typed ?? null,
): string => {
  const { child, turn } = session
  if (!child) throw new Error('the conversation has no agent')
  const words = withImagePaths(session, text, images)
  const sentId = child.send(words, readImages(session, images), msgId, isVerbatim(words, typed))
  turn?.sent.add(sentId)
  if (text.endsWith(RESUME_PROMPT)) session.askedToGoOn = session.gen
  return sentId
}

/** Puts a further message into the running turn. */
export const steerInto = (session: SessionState, held: HeldMessage): void => {
  session.queue.addSteered(toChild(session, held.text, held.images, held.msgId, held.typed), held)
}

/** Gives a message to an agent that takes over, and then what was put into the turn and never taken up. */
export const sendAgain = (session: SessionState, text: string, images: readonly ImageRef[]): void => {
  const steered = session.queue.takeAllSteered()
  toChild(session, text, images)
  for (const held of steered) steerInto(session, held)
  armQuiet(session)
}
