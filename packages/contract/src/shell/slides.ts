import type { SlideGo } from '../slides/slide-go'
import type { Channels } from './channels'

/** "pptx" puts editable text boxes over a picture of each slide; "pptx-image" has only the pictures. */
const SLIDE_FORMATS = ['pdf', 'pptx', 'pptx-image', 'html'] as const
export type SlideFormat = (typeof SLIDE_FORMATS)[number]

export const isSlideFormat = (value: unknown): value is SlideFormat =>
  SLIDE_FORMATS.includes(value as SlideFormat)

export interface ShellSlides {
  /** Asks where to save, then exports the deck without its hidden slides. Null when the person cancels. */
  export(sessionKey: string, deck: string, format: SlideFormat): Promise<{ path: string } | null>
  /** Sends the current position of a presentation to the other windows. */
  go(message: SlideGo): void
  onGo(listener: (message: SlideGo) => void): () => void
}

export const SLIDES_CHANNELS: Channels<ShellSlides> = {
  export: ['request', 'slides:export'],
  go: ['message', 'slides:go'],
  onGo: ['push', 'slides:go'],
}
