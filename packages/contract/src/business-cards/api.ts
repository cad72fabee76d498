import type { BusinessCard, CardFields, CardImage, CardReaderStatus, CardScan } from './business-card'

export interface BusinessCardMethods {
  /** Last changed first. */
  'cards.list': (p: object) => { cards: BusinessCard[] }
  /** `reader` skips the OCR service; "none" stores the photo without reading it. */
  'cards.scan': (p: { image: CardImage; reader?: 'claude' | 'none' }) => CardScan
  /** With `id`, omitted fields keep their values. */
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
