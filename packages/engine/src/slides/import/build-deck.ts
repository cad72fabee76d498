/*
 * Turns a deck read from the design canvas into a standalone deck folder. Pages, theme and layouts
 * are rewritten first, and each picture they mention is given a path in the deck along the way.
 * The files behind those paths are copied afterwards, and the meta data is written last.
 */
import { copyFile, mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { ASSETS_DIR, DEFAULT_DECK_SIZE, LAYOUTS_DIR, THEME_FILE, THEMES_DIR } from '@pelmoria/contract'
import { designDir } from '../../design'
import { frameSize, pictureFile } from '../../frames'
import { writeMeta } from '../deck-meta'
import { deckNames } from '../slide-names'
import { withThemeHref } from '../slide-text'
import type { CanvasSource } from './canvas-source'
import { type PictureMapper, rewriteCssUrls } from './css-urls'
import { rewrite } from './page-rewrite'

/** `mapper` assigns a path in the deck to each requested picture, and `copies` collects them. */
const pictureCopies = (cwd: string) => {
  /** The path in the deck, by the original file. */
  const copies = new Map<string, string>()
  const taken = new Set<string>()
  const mapper: PictureMapper = (src) => {
    const file = pictureFile(cwd, src, designDir(cwd))
    if (!file) return null
    const { name: stem, ext } = path.parse(file)
    // Ends at once for a file that already has a copy, so repeated mentions share it. With `a.png`
    // taken, a different file named `A.png` fails at n = 1 and becomes `A-2.png`.
    for (let n = 1; !copies.has(file); n++) {
      const name = n === 1 ? stem + ext : `${stem}-${n}${ext}`
      // Some file systems ignore the case of letters.
      if (!taken.has(name.toLowerCase())) copies.set(file, `${ASSETS_DIR}/${name}`)
      taken.add(name.toLowerCase())
    }
    return copies.get(file) ?? null
  }
  return { mapper, copies }
}

/** Creates the folder `dir` and writes the complete deck into it. */
export const buildDeck = async (dir: string, source: CanvasSource): Promise<void> => {
  const { cwd, deck, pages, theme, themeCss, layouts, readTheme } = source
  const { mapper, copies } = pictureCopies(cwd)
  const rewritten = (raw: string) => rewrite(raw, theme, readTheme, mapper)
  const write = (name: string, text: string) =>
    writeFile(path.join(dir, name), text, { flag: 'wx', flush: true })

  // Not recursive, so it fails if `dir` already exists; the `wx` flag likewise refuses to
  // overwrite a file.
  await mkdir(dir)
  for (const [index, name] of deckNames(pages.length).entries()) {
    await write(name, rewritten(pages[index]?.raw ?? ''))
  }
  if (themeCss !== null) await write(THEME_FILE, rewriteCssUrls(themeCss, THEMES_DIR, mapper))

  if (layouts.length > 0) await mkdir(path.join(dir, LAYOUTS_DIR))
  for (const { fileName, raw } of layouts) {
    await write(path.join(LAYOUTS_DIR, fileName), withThemeHref(rewritten(raw), `../${THEME_FILE}`))
  }

  // Must stay after the pages, theme and layouts, since rewriting them is what fills `copies`.
  if (copies.size > 0) await mkdir(path.join(dir, ASSETS_DIR))
  for (const [file, copy] of copies) await copyFile(file, path.join(dir, copy))

  // The first page sets the size for the whole deck.
  const { width, height } = frameSize(pages[0]?.raw ?? '')
  writeMeta(dir, { title: deck, width, height: height ?? DEFAULT_DECK_SIZE[1] })
}
