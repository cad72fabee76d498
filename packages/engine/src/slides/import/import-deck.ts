import { rm } from 'node:fs/promises'
import path from 'node:path'
import type { DeckImportResult } from '@pelmoria/contract'
import { errorText, renameFolder } from '../../core'
import { freeDeckName, isNameTaken, makeSlidesDir } from '../deck-lifecycle'
import { randomTag } from '../deck-paths'
import { deckSlug } from '../slide-names'
import { IMPORT_COPY } from '../texts'
import { buildDeck } from './build-deck'
import { isUnchanged, readCanvasSource } from './canvas-source'
import { ImportedOriginals } from './imported-originals'

const CONFLICT: DeckImportResult = { deck: null, slides: 0, conflict: true }

/** Our own messages are shown as they are, and any other error as a general message. */
const failureText = (error: unknown): string =>
  Object.values(IMPORT_COPY).find((text) => text === errorText(error)) ??
  (isNameTaken(error) ? IMPORT_COPY.noName : IMPORT_COPY.failed)

/**
 * Converts a deck of the design canvas into a deck folder. The new deck is complete before the first original is moved.
 * If the agent changes the canvas meanwhile, everything is undone.
 */
export const importDeck = async (cwd: string, canvasDeck: string): Promise<DeckImportResult> => {
  const source = readCanvasSource(cwd, canvasDeck)
  if (!source) return CONFLICT
  const tag = randomTag()
  const root = makeSlidesDir(cwd)
  const originals = new ImportedOriginals(source, tag)
  let dir = path.join(root, `.import-${tag}`)
  let done = false
  try {
    await buildDeck(dir, source)
    if (!isUnchanged(source)) return CONFLICT
    const deck = freeDeckName(root, deckSlug(canvasDeck))
    await renameFolder(dir, path.join(root, deck))
    dir = path.join(root, deck)
    done = originals.moveAside()
    return done ? { deck, slides: source.pages.length } : CONFLICT
  } catch (cause) {
    throw new Error(failureText(cause), { cause })
  } finally {
    if (!done) {
      originals.restore()
      // Ignore a failure to delete the folder: the result of the import matters more.
      await rm(dir, { recursive: true, force: true }).catch(() => {})
    }
  }
}
