import type { ImageInput } from '../attachments/attachment'

/** In the order of the table's columns and the form. */
export const CARD_FIELDS = [
  'name',
  'company',
  'department',
  'position',
  'mobile',
  'tel',
  'fax',
  'email',
  'address',
  'homepage',
  'memo',
] as const

export type CardField = (typeof CARD_FIELDS)[number]

/** A missing value is "". */
export type CardFields = Record<CardField, string>

export const EMPTY_CARD_FIELDS = Object.fromEntries(
  CARD_FIELDS.map((field) => [field, '']),
) as Readonly<CardFields>

/** "manual": a typed card, or a photo that no reader could read. */
export type CardReader = 'clova' | 'claude' | 'manual'

export interface BusinessCard extends CardFields {
  id: string
  reader: CardReader
  hasImage: boolean
  createdAt: number
  updatedAt: number
}

export type CardImage = ImageInput

/** What was read from a photo. The engine stores the photo under `scanId` until the card is saved. */
export interface CardScan {
  scanId: string
  fields: CardFields
  reader: 'clova' | 'claude' | 'none'
  language: string | null
  /** Why nothing was read. */
  note?: string
}

export interface CardReaderStatus {
  /** A key of the OCR service is stored and can be decrypted. */
  clova: boolean
  claude: true
}

/** Every invoke URL of the OCR service lies on this domain. */
export const CLOVA_GATEWAY_DOMAIN = 'apigw.ntruss.com'
export const CLOVA_PATH_END = '/document/name-card'

/** How long another PC waits for "cards.scan": the OCR service may take 30 s, and Claude 90 s after it. */
export const CARD_SCAN_WAIT_MS = 130_000
