import type { ChatMessage } from '@pelmoria/contract'

export type BlockProps = {
  message: ChatMessage
  /** It came while the person watched. */
  isNew: boolean
}
