import type { DesignFrame, SlideAction } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import type { Say } from '../../unsaved'
import type { RemoteDeck } from '../store'
import type { EditorMode, SlideResult, SlideWrites } from '../writes'

export interface SlideEditorProps {
  /** The deck's title. */
  deck: string
  /** Loads the pages of the slides that the editor shows. */
  store: RemoteDeck
  writes: SlideWrites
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
  onSay: Say
  onNewDeck?(): void
  onAsk?(text: string): void
  onClose(): void
}
