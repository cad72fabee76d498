/*
 * Reads the layout files of a deck or canvas theme and turns them into the list that a screen
 * shows. `readLayouts` finds the files, `deckLayouts` adds label, size and preview, and
 * `layoutsReply` limits the size of the answer.
 */
import path from 'node:path'
import { CANVAS_DECK_NAME, type DeckLayout, LAYOUTS_DIR, MAX_SLIDES_REPLY_BYTES } from '@pelmoria/contract'
import { type FrameFile, frameFiles, frameSize, readFrameFile } from '../frames'
import { isRealFolder } from './deck-paths'
import type { DeckPlace } from './deck-place'
import { layoutLabel } from './slide-text'

const MAX_LAYOUTS = 12

export interface LayoutFile extends FrameFile {
  fileName: string
  name: string
}

/** The usable layouts in the "layouts" folder of `parent`, in order. */
export const readLayouts = (cwd: string, parent: string): LayoutFile[] => {
  const dir = path.join(parent, LAYOUTS_DIR)
  if (!isRealFolder(cwd, dir)) return []
  // The limit applies before the files are checked, so an unusable file among the first 12 takes a
  // place.
  return frameFiles(dir)
    .slice(0, MAX_LAYOUTS)
    .flatMap((fileName) => {
      const { name } = path.parse(fileName)
      const file = CANVAS_DECK_NAME.test(name) ? readFrameFile(dir, fileName) : null
      return file ? [{ ...file, fileName, name }] : []
    })
}

export const deckLayouts = (place: DeckPlace, previews = true): DeckLayout[] =>
  readLayouts(place.cwd, place.dir).map(({ name, raw }) => {
    const { width, height } = frameSize(raw)
    return { name, label: layoutLabel(raw) ?? name, html: previews ? place.preview(raw) : '', width, height }
  })

/** Leaves out the previews when they would make the reply too large for a remote screen. */
export const layoutsReply = (place: DeckPlace): { layouts: DeckLayout[] } => {
  const layouts = deckLayouts(place)
  // Counts bytes and not characters, since a Hangul syllable takes three bytes in UTF-8. Without
  // previews, the names, labels and sizes still arrive.
  const fits = Buffer.byteLength(JSON.stringify({ layouts })) <= MAX_SLIDES_REPLY_BYTES
  return { layouts: fits ? layouts : layouts.map((layout) => ({ ...layout, html: '' })) }
}
