import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import {
  ASSETS_DIR,
  DECK_FILE,
  DECK_NAME,
  type DeckOutline,
  type DeckRead,
  type DeckView,
  type OutlineSlide,
  THEME_FILE,
} from '@pelmoria/contract'
import { byName, entryStatus, linkOnTheWay, sha256 } from '../core'
import {
  commentCount,
  type FrameFile,
  frameNamed,
  frameSize,
  pictureReader,
  readFrameFile,
  sortedNames,
} from '../frames'
import { readDeckMeta } from './deck-meta'
import { deckDir, isRealFolder, newestTime, slidesDir } from './deck-paths'
import { type DeckPlace, folderDeck, liveDeck, liveDeckDir, slideFiles } from './deck-place'
import { deckLayouts } from './layouts'

const MAX_DECKS = 200
const PREVIEWS_WITH_PICTURES = 24
const MAX_PREVIEW_PICTURES_BYTES = 2 * 1024 * 1024

/** The pictures' paths in the deck's folder. */
const pictureFiles = (cwd: string, dir: string): string[] => {
  const folder = path.join(dir, ASSETS_DIR)
  return linkOnTheWay(cwd, folder) ? [] : sortedNames(folder).map((name) => path.join(ASSETS_DIR, name))
}

const viewWithoutPreview = (cwd: string, name: string): DeckView => {
  const dir = liveDeckDir(cwd, name)
  const slides = slideFiles(dir)
  return {
    name,
    ...readDeckMeta(cwd, name),
    slides: slides.length,
    first: null,
    firstName: slides[0] ?? null,
    updatedAt: newestTime(dir, [...slides, DECK_FILE, THEME_FILE, ...pictureFiles(cwd, dir)]),
  }
}

const withPreview = (cwd: string, view: DeckView, pictureBytes: number): DeckView => {
  const dir = deckDir(cwd, view.name)
  if (view.firstName === null || linkOnTheWay(cwd, dir)) return view
  const place = folderDeck(cwd, view.name, pictureReader(cwd, pictureBytes, dir))
  return { ...view, first: frameNamed(place, view.firstName)?.html ?? null }
}

/** The deck's data with a preview of its first slide, in which pictures are not inlined. */
export const deckView = (cwd: string, deck: string): DeckView =>
  withPreview(cwd, viewWithoutPreview(cwd, deck), 0)

/** Returns the decks, newest first. Lets the engine do other work between two decks. */
export const listDecks = async (cwd: string, previews = true): Promise<DeckView[]> => {
  const root = slidesDir(cwd)
  const isDeck = (name: string) => DECK_NAME.test(name) && isRealFolder(cwd, deckDir(cwd, name))
  const names = linkOnTheWay(cwd, root) ? [] : sortedNames(root).filter(isDeck)
  const views: DeckView[] = []
  for (const name of names.slice(0, MAX_DECKS)) {
    await nextTurn()
    if (isDeck(name)) views.push(viewWithoutPreview(cwd, name))
  }
  views.sort((a, b) => b.updatedAt - a.updatedAt || byName(a.name, b.name))
  if (!previews) return views
  for (const [index, view] of views.entries()) {
    await nextTurn()
    views[index] = withPreview(cwd, view, index < PREVIEWS_WITH_PICTURES ? MAX_PREVIEW_PICTURES_BYTES : 0)
  }
  return views
}

/** Reads the slides one by one, and lets the engine do other work before each. Skips unreadable ones. */
export const mapSlides = async <Item>(
  { cwd, dir }: DeckPlace,
  names: Iterable<string>,
  itemOf: (name: string, file: FrameFile) => Item,
): Promise<Item[]> => {
  const items: Item[] = []
  for (const name of names) {
    await nextTurn()
    const file = linkOnTheWay(cwd, dir) ? null : readFrameFile(dir, name)
    if (file) items.push(itemOf(name, file))
  }
  return items
}

export const readDeck = async (cwd: string, deck: string): Promise<DeckRead> => {
  const place = liveDeck(cwd, deck)
  const frames = await mapSlides(place, slideFiles(place.dir), place.frame)
  return { ...place.meta, frames, theme: place.theme, layouts: deckLayouts(place) }
}

/** The state of each file. It differs after a file was changed, renamed or replaced. */
const fileStates = (dir: string, names: readonly string[]): unknown[] =>
  names.map((name) => {
    const { ino, size, mtimeMs } = entryStatus(path.join(dir, name)) ?? {}
    return [name, ino, size, mtimeMs]
  })

/**
 * Lists the slides. Starts again if somebody changed them meanwhile: one that was being renamed could be missing, or
 * listed twice.
 */
const outlineSlides = async (place: DeckPlace, readsLeft = 5): Promise<OutlineSlide[]> => {
  const { dir } = place
  const names = slideFiles(dir)
  const states = fileStates(dir, names)
  const slides = await mapSlides(place, names, (name, { raw, mtime }): OutlineSlide => {
    const { hidden, transition } = frameSize(raw, true)
    return { name, updatedAt: mtime, hidden, transition, comments: commentCount(raw) }
  })
  const isSteady = isDeepStrictEqual(fileStates(dir, slideFiles(dir)), states)
  return isSteady || readsLeft === 1 ? slides : outlineSlides(place, readsLeft - 1)
}

export const deckOutline = async (cwd: string, deck: string): Promise<DeckOutline> => {
  const place = liveDeck(cwd, deck)
  const slides = await outlineSlides(place)
  // If two files of the same time swap their names, only their inode numbers show it.
  for (const slide of slides) {
    if (slides.some(({ name, updatedAt }) => updatedAt === slide.updatedAt && name !== slide.name))
      slide.file = entryStatus(path.join(place.dir, slide.name))?.ino
  }
  // The slides contain only the names of their pictures. Add the state of the picture files, so that a changed picture
  // changes `themeKey`.
  const pictures = fileStates(place.dir, pictureFiles(cwd, place.dir))
  const styles = JSON.stringify([place.theme, place.tokens, ...(pictures.length > 0 ? [pictures] : [])])
  return {
    ...place.meta,
    themeKey: sha256(styles).slice(0, 16),
    slides,
    layouts: deckLayouts(place, false).map(({ name, label }) => ({ name, label })),
  }
}
