import type { ImageRef } from '@pelmoria/contract'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'
import { RESUME_PROMPT } from '../texts'
import { readImages, withImagePaths } from './attached'
import { armQuiet } from './quiet-note'
import { isVerbatim } from './verbatim'

/**
 * Sends a message to the running turn's agent. Returns the agent's own id of it. With `msgId`, the id of the stored
 * message, the agent program ignores a second copy.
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
  if (text.endsWith(RESUME_PROMPT)) session.resumedGen = session.gen
  return sentId
}

/** Adds a message to the running turn. */
export const steerInto = (session: SessionState, held: HeldMessage): void => {
  session.queue.addSteered(toChild(session, held.text, held.images, held.msgId, held.typed), held)
}

/**
 * Sends a turn's text to an agent that takes over, followed by the messages that were added to the turn and never read.
 */
export const sendAgain = (session: SessionState, text: string, images: readonly ImageRef[]): void => {
  const steered = session.queue.takeAllSteered()
  toChild(session, text, images)
  for (const held of steered) steerInto(session, held)
  armQuiet(session)
}
