import { randomBytes } from 'node:crypto'
import path from 'node:path'
import { DECK_NAME, SLIDES_DIR } from '@pelmoria/contract'
import { entryStatus, linkOnTheWay } from '../core'
import { DECK_COPY } from './texts'

/** The folder for deleted slides (in a deck's folder) and decks (in the slides folder). It is never emptied. */
export const TRASH_DIR = '.trash'

/** Twelve random hex digits, which make the name of a deleted or temporary entry unique. */
export const randomTag = (): string => randomBytes(6).toString('hex')

export const slidesDir = (cwd: string): string => path.join(cwd, SLIDES_DIR)

export const deckDir = (cwd: string, deck: unknown): string => {
  if (typeof deck !== 'string' || !DECK_NAME.test(deck)) throw new Error(DECK_COPY.badName)
  return path.join(slidesDir(cwd), deck)
}

/** Whether `dir` is a folder without a link in its path. */
export const isRealFolder = (cwd: string, dir: string): boolean =>
  !linkOnTheWay(cwd, dir) && entryStatus(dir)?.isDirectory() === true

/** The newest modification time of these entries of `dir` in whole milliseconds; 0 without any. */
export const newestTime = (dir: string, names: readonly string[]): number =>
  Math.max(0, ...names.map((name) => Math.floor(entryStatus(path.join(dir, name))?.mtimeMs ?? 0)))
