import type { EngineEvent } from '@pelmoria/contract'

/** A kind of thing to bring into view. */
export type CanvasFocus = 'design' | 'system' | 'board'

/** What an event says has changed on this conversation's canvas. Without `designs` only whiteboards count. */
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
