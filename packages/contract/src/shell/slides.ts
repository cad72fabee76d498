import type { SlideGo } from '../slides/slide-go'
import type { Channels } from './channels'

/** "pptx" has editable text boxes over each slide's picture; "pptx-image" has the picture alone. */
const SLIDE_FORMATS = ['pdf', 'pptx', 'pptx-image', 'html'] as const
export type SlideFormat = (typeof SLIDE_FORMATS)[number]

export const isSlideFormat = (value: unknown): value is SlideFormat =>
  SLIDE_FORMATS.includes(value as SlideFormat)

export interface ShellSlides {
  /** Asks where to save, and writes the deck's shown slides there. Null when the person cancels. */
  export(sessionKey: string, deck: string, format: SlideFormat): Promise<{ path: string } | null>
  /** Tells the other windows where a presentation stands. */
  go(message: SlideGo): void
  onGo(listener: (message: SlideGo) => void): () => void
}

export const SLIDES_CHANNELS: Channels<ShellSlides> = {
  export: ['request', 'slides:export'],
  go: ['message', 'slides:go'],
  onGo: ['push', 'slides:go'],
}
