/*
 * Creates, renames, copies, removes and restores decks as whole folders below the project's slides
 * folder. New and copied decks first make sure of that folder. Removing moves a deck into the
 * trash under a tagged name, and this name is what restoring needs to find it again. A deck
 * appears or disappears by a single `mkdir` or rename, and taken names are reported, not
 * overwritten.
 */
import { existsSync, mkdirSync, rmdirSync } from 'node:fs'
import { cp, rm } from 'node:fs/promises'
import path from 'node:path'
import { DEFAULT_DECK_SIZE, type DeckRestoreResult, type DeckView, MAX_DECK_TITLE } from '@pelmoria/contract'
import { cut, entryStatus, errCode, linkOnTheWay, renameFolder, renameWithRetrySync } from '../core'
import { readDeckMeta, sizeOk, titleOk, writeMeta } from './deck-meta'
import { deckDir, isRealFolder, randomTag, slidesDir, TRASH_DIR } from './deck-paths'
import { liveDeckDir } from './deck-place'
import { deckView } from './deck-reading'
import { DECK_COPY } from './texts'

/**
 * Must match the whole text, and allows neither dots nor slashes, so a name from a caller can't
 * lead out of the trash.
 */
const TRASHED_DECK = /^[0-9a-f]{12}-([a-z0-9-]{1,40})$/
/**
 * Equal to the 40 characters that `TRASHED_DECK` allows; a longer name could be removed but not
 * restored.
 */
const MAX_NAME_LENGTH = 40
const MAX_NAME_SUFFIX = 999

/**
 * Without a title, or with a blank one, the deck's folder name serves as the title.
 */
const titleOf = (title: unknown, deck: string): string => {
  if (title === undefined) return deck
  if (!titleOk(title)) throw new Error(DECK_COPY.badTitle)
  return title.trim() || deck
}

export const makeSlidesDir = (cwd: string): string => {
  const root = slidesDir(cwd)
  // The recursive `mkdir` below would otherwise create a missing project folder too.
  if (!existsSync(cwd) || linkOnTheWay(cwd, root)) throw new Error(DECK_COPY.noFolder)
  try {
    mkdirSync(root, { recursive: true })
  } catch (cause) {
    throw new Error(DECK_COPY.noFolder, { cause })
  }
  return root
}

/** The first free name among "name", "name-2" and so on in `root`. */
export const freeDeckName = (root: string, wished: string): string => {
  for (let n = 1; n <= MAX_NAME_SUFFIX; n++) {
    const suffix = n === 1 ? '' : `-${n}`
    // Shortens the name to make room for the suffix: 40 letters with n = 2 become 38 letters and
    // "-2". Dashes at the cut are dropped, so that "--2" can't arise.
    const name = wished.slice(0, MAX_NAME_LENGTH - suffix.length).replace(/-+$/, '') + suffix
    if (!entryStatus(path.join(root, name))) return name
  }
  throw new Error(DECK_COPY.noName)
}

export const createDeck = (
  cwd: string,
  deck: string,
  wishedTitle: unknown,
  size: unknown = DEFAULT_DECK_SIZE,
): DeckView => {
  // Name, title and size are checked before anything is written, so a bad value leaves no folder
  // behind.
  const dir = deckDir(cwd, deck)
  const title = titleOf(wishedTitle, deck)
  if (!sizeOk(size)) throw new Error(DECK_COPY.badSize)
  makeSlidesDir(cwd)
  try {
    // Not recursive on purpose: an existing folder must fail with "EEXIST", which makes this call
    // the check for a taken name as well.
    mkdirSync(dir)
  } catch (cause) {
    throw new Error(errCode(cause) === 'EEXIST' ? DECK_COPY.taken : DECK_COPY.noFolder, { cause })
  }
  try {
    writeMeta(dir, { title, width: size[0], height: size[1] })
  } catch (error) {
    rmdirSync(dir) // Otherwise the name would be taken at the next attempt.
    throw error
  }
  return deckView(cwd, deck)
}

/** Changes the title; the folder keeps its name. */
export const renameDeck = (cwd: string, deck: string, title: unknown): DeckView => {
  // Spreading the old values keeps the size when only the title changes.
  writeMeta(liveDeckDir(cwd, deck), { ...readDeckMeta(cwd, deck), title: titleOf(title, deck) })
  return deckView(cwd, deck)
}

/** Copies into a hidden folder first, so that an incomplete deck is never listed. */
export const copyDeck = async (cwd: string, deck: string): Promise<DeckView> => {
  const dir = liveDeckDir(cwd, deck)
  const root = makeSlidesDir(cwd)
  const meta = readDeckMeta(cwd, deck)
  const work = path.join(root, `.copy-${randomTag()}`)
  // Skips the deck's own trash and anything that is neither a file nor a folder, such as a link.
  // `cp` doesn't enter a folder that is refused here.
  const filter = (entry: string): boolean => {
    const status = entry === path.join(dir, TRASH_DIR) ? undefined : entryStatus(entry)
    return status !== undefined && (status.isFile() || status.isDirectory())
  }
  try {
    // Keep the slides' different file times. A slide's version is its name and time, so with equal times an old version
    // could match another slide after a renaming.
    await cp(dir, work, {
      recursive: true,
      force: false,
      errorOnExist: true,
      filter,
      preserveTimestamps: true,
    })
    // Chosen after the copying, which may take long, so that little time is left for another deck
    // to take the name.
    const name = freeDeckName(root, deck)
    writeMeta(work, { ...meta, title: cut(DECK_COPY.copyTitle(meta.title), MAX_DECK_TITLE) })
    await renameFolder(work, path.join(root, name))
    return deckView(cwd, name)
  } finally {
    // After a successful rename the folder is gone, and `force` makes that no error; after a
    // failure this removes the partial copy.
    await rm(work, { recursive: true, force: true })
  }
}

export const removeDeck = (cwd: string, deck: string): { trashed: string } => {
  const dir = liveDeckDir(cwd, deck)
  const trash = path.join(slidesDir(cwd), TRASH_DIR)
  if (linkOnTheWay(cwd, trash)) throw new Error(DECK_COPY.noFolder)
  mkdirSync(trash, { recursive: true })
  // The random tag lets several removed decks of the same name lie in the trash together.
  const trashed = `${randomTag()}-${deck}`
  renameWithRetrySync(dir, path.join(trash, trashed))
  return { trashed }
}

/** Whether a rename failed because its target exists. */
export const isNameTaken = (error: unknown): boolean => ['EEXIST', 'ENOTEMPTY'].includes(errCode(error) ?? '')

export const restoreDeck = (cwd: string, trashed: string): DeckRestoreResult => {
  const deck = typeof trashed === 'string' ? TRASHED_DECK.exec(trashed)?.[1] : undefined
  if (!deck) throw new Error(DECK_COPY.noTrash)
  const [from, to] = [path.join(slidesDir(cwd), TRASH_DIR, trashed), deckDir(cwd, deck)]
  if (!isRealFolder(cwd, from)) throw new Error(DECK_COPY.noTrash)
  // Needed before the rename, because on POSIX systems a rename silently replaces an empty folder.
  // The catch below covers a name taken in between. In both cases the deck stays in the trash.
  if (entryStatus(to)) return { deck: null, conflict: true }
  try {
    renameWithRetrySync(from, to)
  } catch (error) {
    // Windows reports "EPERM" when the target folder exists.
    if (isNameTaken(error) || errCode(error) === 'EPERM') return { deck: null, conflict: true }
    throw error
  }
  return { deck }
}
