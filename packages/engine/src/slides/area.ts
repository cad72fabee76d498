import type { SlidesMethods } from '@pelmoria/contract'
import type { Area } from '../area'
import type { Handlers } from '../core'

const notYet = (): never => {
  throw new Error('슬라이드는 아직 쓸 수 없어요')
}

const methods: Handlers<SlidesMethods> = {
  'slides.decks': notYet,
  'slides.outline': notYet,
  'slides.frames': notYet,
  'slides.asset': notYet,
  'slides.read': notYet,
  'slides.edit': notYet,
  'slides.batch': notYet,
  'slides.undo': notYet,
  'slides.redo': notYet,
  'slides.slide': notYet,
  'slides.reorder': notYet,
  'slides.assets': notYet,
  'slides.addAsset': notYet,
  'slides.addUpload': notYet,
  'slides.layouts': notYet,
  'slides.create': notYet,
  'slides.rename': notYet,
  'slides.copy': notYet,
  'slides.remove': notYet,
  'slides.restoreDeck': notYet,
  'slides.import': notYet,
}

export const slidesArea = () => ({ methods: [methods] }) satisfies Area
