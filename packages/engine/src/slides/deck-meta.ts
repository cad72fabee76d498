/*
 * Reads a deck's title and size from its JSON file and writes them back. Reading checks each field
 * separately and replaces a bad one, so a damaged file still yields usable data, while writing
 * doesn't check the values.
 */
import path from 'node:path'
import {
  DECK_FILE,
  DEFAULT_DECK_SIZE,
  type DeckMeta,
  type DeckSize,
  fields,
  MAX_DECK_TITLE,
  parseJson,
} from '@pelmoria/contract'
import { entryStatus, linkOnTheWay } from '../core'
import { readBytes, replaceVersion } from '../work-files'
import { deckDir } from './deck-paths'
import { DECK_COPY } from './texts'

const MAX_META_BYTES = 64 * 1024

const isIntegerBetween = (value: number, least: number, most: number): boolean =>
  Number.isInteger(value) && value >= least && value <= most

export const sizeOk = (size: unknown): size is DeckSize =>
  Array.isArray(size) &&
  size.length === 2 &&
  isIntegerBetween(size[0], 240, 3840) &&
  isIntegerBetween(size[1], 120, 8000)

export const titleOk = (title: unknown): title is string =>
  typeof title === 'string' && title.length <= MAX_DECK_TITLE

/** Missing or invalid fields get their default. */
export const readDeckMeta = (cwd: string, deck: string): DeckMeta => {
  const file = path.join(deckDir(cwd, deck), DECK_FILE)
  const found = linkOnTheWay(cwd, file) ? undefined : readBytes(file, MAX_META_BYTES)
  const { title, size } = fields(found && parseJson(new TextDecoder().decode(found.bytes)))
  // Width and height stand or fall together: `[100, 1080]` fails because 100 is below 240, so the
  // valid 1080 is dropped too.
  const [width, height] = sizeOk(size) ? size : DEFAULT_DECK_SIZE
  // The length is checked before trimming. A blank title trims to an empty string, so the deck's
  // name replaces it.
  return { title: (titleOk(title) && title.trim()) || deck, width, height }
}

export const writeMeta = (dir: string, { title, width, height }: DeckMeta): void => {
  const file = path.join(dir, DECK_FILE)
  const old = entryStatus(file)
  const text = `${JSON.stringify({ title, size: [width, height] }, null, 2)}\n`
  if (!replaceVersion(file, text, old && Math.floor(old.mtimeMs))) throw new Error(DECK_COPY.noFolder)
}
