/*
 * Maps each note color to its background class; the record type requires an entry for every color.
 */
import type { NoteColor } from './board-file'

export const FILL: Record<NoteColor, string> = {
  yellow: 'bg-note-yellow',
  green: 'bg-note-green',
  purple: 'bg-note-purple',
  pink: 'bg-note-pink',
  red: 'bg-note-red',
  gray: 'bg-selected',
}
