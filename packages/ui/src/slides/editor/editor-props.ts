import type {
  CommentEdit,
  DeckLayout,
  DesignAsset,
  DesignEdit,
  DesignFrame,
  DesignMessage,
  FrameEditResult,
  SlideAction,
} from '@pelmoria/contract'
import type { ReactNode } from 'react'
import type { RemoteDeck } from '../store'
import type { EditorMode, SlideResult } from '../writes'

export interface SlideEditorProps {
  /** The deck's title. */
  deck: string
  /** Loads the pages of the slides that the editor shows. */
  store: RemoteDeck
  /** The store's frames; never empty. */
  slides: readonly DesignFrame[]
  current: string | undefined
  mode: EditorMode
  /** The host is carrying out a slide action, a reorder or an export. */
  busy: boolean
  /** The host's controls in the top bar: after the title, and at the far end. */
  tools?: ReactNode
  actions?: ReactNode
  onPick(name: string): void
  onSelect(name: string, ats: readonly number[]): void
  onMode(mode: EditorMode): void
  onSlide(action: SlideAction): Promise<SlideResult | null>
  onReorder(names: string[]): Promise<unknown>
  onLayouts(): Promise<DeckLayout[]>
  /** Resolves to whether the edits were written, as do `onComment` and, for an edit, `onMessage`. */
  onEdits(frame: DesignFrame, edits: DesignEdit[]): Promise<boolean>
  onComment(frame: DesignFrame, at: number, edit: CommentEdit): Promise<boolean>
  onMessage(frame: DesignFrame, message: DesignMessage): Promise<boolean> | undefined
  onUndo(name: string): void
  onRedo(name: string): void
  onSaveNotes(frame: DesignFrame, text: string): Promise<FrameEditResult | null>
  onNotesLost(notes: string): void
  onAssets(): Promise<DesignAsset[]>
  onUpload(file: File): Promise<string | null>
  onSay(text: string): void
  onNewDeck?(): void
  onAsk?(text: string): void
  onClose(): void
}
