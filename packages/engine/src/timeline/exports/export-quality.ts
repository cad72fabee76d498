/*
 * Gives each quality of a timeline the x264 arguments, the AAC bitrate and the optional height
 * limit that `makeFilm` encodes a film with.
 */
import type { TimelineQuality } from '@pelmoria/contract'

interface ExportQuality {
  video: string[]
  audio: string
  /** Taller films are scaled down to this height. */
  maxHeight?: number
}

export const EXPORT_QUALITY: Record<TimelineQuality, ExportQuality> = {
  draft: { video: ['-preset', 'ultrafast', '-crf', '28'], audio: '128k', maxHeight: 540 },
  standard: { video: ['-preset', 'veryfast', '-crf', '18'], audio: '192k' },
  high: { video: ['-preset', 'slow', '-crf', '16'], audio: '256k' },
}
