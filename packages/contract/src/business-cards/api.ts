import type { BusinessCard, CardFields, CardImage, CardReaderStatus, CardScan } from './business-card'

export interface BusinessCardMethods {
  /** The latest change first. */
  'cards.list': (p: object) => { cards: BusinessCard[] }
  /** With `reader` the OCR service is not asked, and with "none" the photo is only kept. */
  'cards.scan': (p: { image: CardImage; reader?: 'claude' | 'none' }) => CardScan
  /** With `id`, a field that is left out keeps its value. */
  'cards.save': (p: { id?: string; scanId?: string; fields: Partial<CardFields> }) => { card: BusinessCard }
  'cards.remove': (p: { id: string }) => { ok: true }
  'cards.image': (p: { id: string } | { scanId: string }) => { image: CardImage | null }
  'cards.ocrStatus': (p: object) => CardReaderStatus
  'cards.setClova': (p: { invokeUrl: string; secret: string }) => CardReaderStatus
  'cards.clearClova': (p: object) => CardReaderStatus
}

export interface BusinessCardEvents {
  'cards.changed': object
}
