import type { CardFields } from '@pelmoria/contract'

/** What a reader found on a photo. */
export interface CardReading {
  fields: CardFields
  language: string | null
}

export type CardAnswer = ({ ok: true } & CardReading) | { ok: false; error: string }
