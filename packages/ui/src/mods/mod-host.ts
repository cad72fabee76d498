import type { EngineClient } from '@pelmoria/contract'

/**
 * The conversation that a mod runs in, and the callbacks for the mod's requests. A request without a callback is
 * ignored.
 */
export interface ModHost {
  client: EngineClient
  sessionKey: string
  /** Puts the text into the composer. Only called right after the person acted in the mod. */
  onSend?: (text: string) => void
  onOpenDoc?: (name: string) => void
  /** Called once the person has confirmed the link. */
  onOpenUrl?: (url: string) => void
}

export const openInNewWindow = (url: string): void => void window.open(url, '_blank', 'noopener,noreferrer')
