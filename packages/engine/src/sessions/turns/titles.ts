import type { ChatMessage } from '@pelmoria/contract'
import { cut } from '../../core'
import { SESSION_TEXTS } from '../texts'

const FROM_MESSAGE_MAX = 30
const GIVEN_MAX = 80

/** The title made from the person's first message. */
export const titleFromMessage = ({ text, meta }: ChatMessage): string | null =>
  cut(text.trim().replace(/\s+/g, ' '), FROM_MESSAGE_MAX) ||
  (meta?.images?.length ? SESSION_TEXTS.image : (meta?.files?.[0]?.name ?? null))

/** The title that the person typed, trimmed; null when it is empty. */
export const givenTitle = (title: string): string | null => cut(title.trim(), GIVEN_MAX) || null
