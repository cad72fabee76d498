import path from 'node:path'
import { type DeckMeta, MAX_SLIDES, THEME_FILE } from '@pelmoria/contract'
import { readStylesheet, readTokens } from '../design'
import {
  type FramePlace,
  frameFiles,
  frameOf,
  frameSize,
  MAX_LIST_PICTURES_BYTES,
  type PictureReader,
  pictureReader,
  recoverRenames,
  withTokens,
} from '../frames'
import { readDeckMeta } from './deck-meta'
import { deckDir, isRealFolder } from './deck-paths'
import { withDeckTheme } from './slide-text'
import { DECK_COPY } from './texts'

/** One deck's folder. Created for each call, so that its slides share freshly read meta data and stylesheets. */
export interface DeckPlace extends FramePlace {
  deck: string
  meta: DeckMeta
  theme: string | null
  tokens: string | null
  /** The page with theme and tokens inlined. */
  preview(html: string): string
}

/** The names of a deck's slides, in order. */
export const slideFiles = (dir: string): string[] => frameFiles(dir).slice(0, MAX_SLIDES)

/**
 * Reads a deck's folder without checking that it exists. If `pictures` is absent, pictures become data URLs, up to a
 * common size limit.
 */
export const folderDeck = (cwd: string, deck: string, pictures?: PictureReader): DeckPlace => {
  const dir = deckDir(cwd, deck)
  const reader = pictures ?? pictureReader(cwd, MAX_LIST_PICTURES_BYTES, dir)
  const meta = readDeckMeta(cwd, deck)
  const theme = readStylesheet(cwd, path.join(dir, THEME_FILE))
  const tokens = readTokens(cwd)
  const inline = (html: string) => withDeckTheme(html, theme)
  const ofDeck = { width: meta.width, height: meta.height, deck, group: null, from: null }
  return {
    cwd,
    dir,
    deck,
    meta,
    theme,
    tokens,
    frame: (name, file) =>
      frameOf(name, file, tokens, inline, reader.forFrame(), { ...frameSize(file.raw, true), ...ofDeck }),
    preview: (html) => withTokens(inline(html), tokens),
  }
}

/** The folder of an existing deck. First finishes a renumbering that was interrupted. */
export const liveDeckDir = (cwd: string, deck: string): string => {
  const dir = deckDir(cwd, deck)
  if (!isRealFolder(cwd, dir)) throw new Error(DECK_COPY.noDeck)
  recoverRenames(dir)
  return dir
}

/** Reads an existing deck. First finishes a renumbering that was interrupted. */
export const liveDeck = (cwd: string, deck: string, pictures?: PictureReader): DeckPlace => {
  liveDeckDir(cwd, deck)
  return folderDeck(cwd, deck, pictures)
}
