import type { EngineEvent } from '@pelmoria/contract'

/** The kinds of content that the view can move to. */
export type CanvasFocus = 'design' | 'system' | 'board'

/**
 * The kind of content that an event has changed on this conversation's canvas. Without `designs`, only whiteboards
 * count.
 */
export const focusOf = (
  event: EngineEvent,
  sessionKey: string,
  designs: boolean,
): CanvasFocus | undefined => {
  if (!('sessionKey' in event) || event.sessionKey !== sessionKey) return undefined
  if (event.type === 'work.changed' && event.kind === 'board') return 'board'
  if (event.type === 'design.changed' && designs) return 'design'
  return event.type === 'designSystem.changed' && designs ? 'system' : undefined
}
