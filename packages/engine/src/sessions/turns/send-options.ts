import type { FileInput, ImageInput, ImageRef, MessageMeta } from '@pelmoria/contract'
import type { TurnOrigin } from '../../approvals'
import type { StoredFile } from '../../attachments'

/** What a sender attaches to a message. */
export interface Attaching {
  images?: readonly ImageInput[]
  files?: readonly FileInput[]
  /** Files that are stored already. */
  uploaded?: readonly StoredFile[]
}

export interface SendOptions extends Attaching {
  /** The person wrote the text in the composer. In no other text does the agent program follow "@path" or "/command". */
  typed?: boolean
  meta?: MessageMeta
  /** Names the work that the message belongs to; the person's own messages have none. */
  tag?: string | null
  /** The person wants the agent to see it while it works. */
  now?: boolean
  /** Tags that the person put on the message. */
  projects?: string[]
  /** Put before the text, for the agent only. */
  aiNote?: string
  /** Whom the message acts for; the person at this PC when absent. */
  network?: TurnOrigin
  /** A message from the team network that the person sent from another machine of theirs. */
  ownNetwork?: boolean
  sticky?: boolean
  /** It survives a restart, like the person's own messages, but not one after this time; null without an end. */
  keepUntil?: number | null
  resume?: boolean
  /** Pictures of an earlier message that the agent has to see with this one. */
  earlierImages?: readonly ImageRef[]
}
