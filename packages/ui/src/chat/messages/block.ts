import type { ChatMessage } from '@pelmoria/contract'

export type BlockProps = {
  message: ChatMessage
  /** The message arrived while the person was watching. */
  isNew: boolean
}
