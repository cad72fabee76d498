import type { DesignAsset, DesignEdit, FrameEditResult, FrameRedoResult, FrameUndoResult } from '../design'
import type {
  DeckFrames,
  DeckLayout,
  DeckList,
  DeckOutline,
  DeckRead,
  DeckSize,
  DeckView,
  PictureChunk,
} from './deck'
import type { ListedSlide, ReorderResult, SlideOp, SlideOpResult } from './slide-op'

export interface DeckRef {
  sessionKey: string
  /** The deck folder's name. */
  deck: string
}

type SlideRef = DeckRef & { name: string }

export type DeckRestoreResult = { deck: string; conflict?: undefined } | { deck: null; conflict: true }
export type DeckImportResult = DeckRestoreResult & { slides: number }

/**
 * Calls are answered in the order in which they were made. "slides.decks", "slides.outline" and "slides.read" also
 * start watching the slides folder, which sends "slides.changed". When a paired device changes something, the result
 * has frames without `html` and decks without `first`.
 */
export interface SlidesMethods {
  /** Previews can be 48 MiB: pass false unless they are shown. */
  'slides.decks': (p: { sessionKey: string; previews?: boolean }) => DeckList
  'slides.outline': (p: DeckRef) => DeckOutline
  /** Up to `MAX_FRAME_NAMES` slides. Tokens in their `html` stand for the pictures. */
  'slides.frames': (p: DeckRef & { names: string[] }) => DeckFrames
  /** Up to 4 MiB of a picture, from `offset`. */
  'slides.asset': (p: DeckRef & { src: string; offset: number }) => PictureChunk
  /** Not allowed for paired devices. */
  'slides.read': (p: DeckRef) => DeckRead
  /** A paired device may send only text, notes and comment edits. */
  'slides.edit': (p: SlideRef & { base: number } & DesignEdit) => FrameEditResult
  /** A paired device may send only move, size, style and src edits. */
  'slides.batch': (p: SlideRef & { base: number; edits: DesignEdit[] }) => FrameEditResult
  'slides.undo': (p: SlideRef) => FrameUndoResult
  'slides.redo': (p: SlideRef) => FrameRedoResult
  'slides.slide': (p: DeckRef & { op: SlideOp }) => SlideOpResult
  /** `order` lists every slide of the deck. */
  'slides.reorder': (p: DeckRef & { order: ListedSlide[] }) => ReorderResult
  'slides.assets': (p: DeckRef) => { assets: DesignAsset[] }
  /** `data` is the file in base64. Not allowed for paired devices. */
  'slides.addAsset': (p: DeckRef & { name: string; data: string }) => { src: string }
  /** `upload` is the id of a finished upload. It is deleted afterwards, also after a failure. */
  'slides.addUpload': (p: DeckRef & { upload: string }) => { src: string }
  'slides.layouts': (p: DeckRef) => { layouts: DeckLayout[] }
  'slides.create': (p: DeckRef & { title?: string; size?: DeckSize }) => { deck: DeckView }
  /** Changes the title; the folder's name stays. */
  'slides.rename': (p: DeckRef & { title: string }) => { deck: DeckView }
  'slides.copy': (p: DeckRef) => { deck: DeckView }
  'slides.remove': (p: DeckRef) => { trashed: string }
  'slides.restoreDeck': (p: { sessionKey: string; trashed: string }) => DeckRestoreResult
  /** `deck` names a deck of the design canvas; the result names the new folder. Not allowed for paired devices. */
  'slides.import': (p: DeckRef) => DeckImportResult
}

export interface SlidesEvents {
  /** Something in the conversation's slides folder has changed, perhaps by the receiver's own call. */
  'slides.changed': { sessionKey: string }
}
