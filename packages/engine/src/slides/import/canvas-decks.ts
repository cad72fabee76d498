import { closeSync, openSync, readSync } from 'node:fs'
import path from 'node:path'
import type { CanvasDeck } from '@pelmoria/contract'
import { byName, linkOnTheWay } from '../../core'
import { designDir } from '../../design'
import { frameFiles, frameSize } from '../../frames'

const MAX_CANVAS_FILES = 2000
const HEAD_BYTES = 32 * 1024

/** The beginning of a file, where its meta tag is. */
const headOf = (file: string): string => {
  try {
    const handle = openSync(file, 'r')
    try {
      const head = Buffer.allocUnsafe(HEAD_BYTES)
      return head.toString('utf8', 0, readSync(handle, head))
    } finally {
      closeSync(handle)
    }
  } catch {
    return '' // an unreadable file belongs to no deck
  }
}

/** The design canvas's frames that belong to a deck, by the deck's name and in order. */
export const canvasDeckFiles = (cwd: string): Map<string, string[]> => {
  const dir = designDir(cwd)
  const decks = new Map<string, string[]>()
  for (const name of linkOnTheWay(cwd, dir) ? [] : frameFiles(dir).slice(0, MAX_CANVAS_FILES)) {
    const { deck } = frameSize(headOf(path.join(dir, name)))
    if (deck !== null) decks.set(deck, [...(decks.get(deck) ?? []), name])
  }
  return decks
}

export const canvasDecks = (cwd: string): CanvasDeck[] =>
  [...canvasDeckFiles(cwd)]
    .map(([deck, files]) => ({ deck, slides: files.length }))
    .sort((a, b) => byName(a.deck, b.deck))
