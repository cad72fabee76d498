import path from 'node:path'
import { CANVAS_DECK_NAME, MAX_SLIDES } from '@pelmoria/contract'
import { linkOnTheWay } from '../../core'
import { designDir, themeReader, themesDir } from '../../design'
import { type FrameFile, frameSize, readFrameFile } from '../../frames'
import { type LayoutFile, readLayouts } from '../layouts'
import { IMPORT_COPY } from '../texts'
import { canvasDeckFiles } from './canvas-decks'
import { firstTheme } from './page-rewrite'

/** A deck of the design canvas, as it was read at the start of its import. */
export interface CanvasSource {
  cwd: string
  deck: string
  pages: (FrameFile & { name: string })[]
  theme: string | null
  /** The theme's stylesheet. Null without a theme, or when it cannot be read. */
  themeCss: string | null
  layouts: LayoutFile[]
  readTheme(name: string): string | null
}

/** Null when the canvas changed during the reading. */
export const readCanvasSource = (cwd: string, deck: string): CanvasSource | null => {
  if (typeof deck !== 'string' || !CANVAS_DECK_NAME.test(deck)) throw new Error(IMPORT_COPY.noDeck)
  if (linkOnTheWay(cwd, designDir(cwd))) throw new Error(IMPORT_COPY.noFolder)
  const names = canvasDeckFiles(cwd).get(deck)
  if (!names) throw new Error(IMPORT_COPY.noDeck)
  if (names.length > MAX_SLIDES) throw new Error(IMPORT_COPY.tooMany)

  const pages: CanvasSource['pages'] = []
  for (const name of names) {
    const file = readFrameFile(designDir(cwd), name)
    if (!file || frameSize(file.raw).deck !== deck) return null
    pages.push({ ...file, name })
  }

  const readTheme = themeReader(cwd)
  const linked = pages.map(({ raw }) => firstTheme(raw)).find((name) => name !== null)
  const theme = linked ?? (readTheme(deck) === null ? null : deck)
  const layouts = readLayouts(cwd, path.join(themesDir(cwd), theme ?? deck))
  // A copy of a page that is not UTF-8 would lose its letters.
  if ([...pages, ...layouts].some(({ lossy }) => lossy)) throw new Error(IMPORT_COPY.failed)
  return { cwd, deck, pages, theme, themeCss: theme && readTheme(theme), layouts, readTheme }
}

/** Whether the canvas still has exactly these pages of the deck. */
export const isUnchanged = ({ cwd, deck, pages }: CanvasSource): boolean =>
  canvasDeckFiles(cwd).get(deck)?.length === pages.length &&
  pages.every(({ name, raw, mtime }) => {
    const now = readFrameFile(designDir(cwd), name)
    return now?.mtime === mtime && now.raw === raw
  })
