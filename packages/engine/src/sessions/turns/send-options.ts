import type { FileInput, ImageInput, ImageRef, MessageMeta } from '@pelmoria/contract'
import type { TurnOrigin } from '../../approvals'
import type { StoredFile } from '../../attachments'

/** What can be attached to a message. */
export interface Attachments {
  images?: readonly ImageInput[]
  files?: readonly FileInput[]
  /** Files that are already stored. */
  uploaded?: readonly StoredFile[]
}

export interface SendOptions extends Attachments {
  /** Whether the person typed the text. Only then does the agent program interpret "@path" and "/command" in it. */
  typed?: boolean
  meta?: MessageMeta
  /** Identifies the work that the message belongs to; null for the person's own messages. */
  tag?: string | null
  /** Whether the agent should read the message during the running turn. */
  now?: boolean
  /** The projects and computers that the person tagged in the message. */
  projects?: string[]
  /** Text put before the message, for the agent only. */
  aiNote?: string
  /** The origin of the message; the person at this PC if absent. */
  network?: TurnOrigin
  /** Whether a message from the team network comes from one of the person's own computers. */
  ownNetwork?: boolean
  /** A stop does not drop the waiting message, since its sender relies on the delivery. */
  sticky?: boolean
  /** Until when a restart keeps the waiting message; null for no limit. The person's own messages are always kept. */
  keepUntil?: number | null
  resume?: boolean
  /** Pictures of an earlier message that the agent needs with this one. */
  earlierImages?: readonly ImageRef[]
}
