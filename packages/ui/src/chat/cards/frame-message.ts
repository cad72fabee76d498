import { fields } from '@pelmoria/contract'

const MIN_HEIGHT = 60
const MAX_HEIGHT = 1600
const FOLLOW_UP_MAX = 2000

type FrameMessage =
  | { type: 'ready' }
  | { type: 'height'; height: number }
  /** Text for the message box. */
  | { type: 'send'; text: string }

/** Reads a message from a card's page; undefined for anything else. */
export const readFrameMessage = (data: unknown): FrameMessage | undefined => {
  const { source, type, height, text } = fields(data)
  if (source !== 'pelmoria-ui') return undefined
  if (type === 'ready') return { type }
  if (type === 'height' && Number.isFinite(height)) {
    return { type, height: Math.round(Math.min(Math.max(height as number, MIN_HEIGHT), MAX_HEIGHT)) }
  }
  if (type !== 'send' || typeof text !== 'string') return undefined
  const words = text.trim().slice(0, FOLLOW_UP_MAX)
  return words ? { type, text: words } : undefined
}
