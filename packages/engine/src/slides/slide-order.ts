import { lutimesSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import {
  type ListedSlide,
  MAX_SLIDES,
  type ReorderResult,
  type SlideMove,
  type SlideOpResult,
} from '@pelmoria/contract'
import { errCode } from '../core'
import {
  EDIT_COPY,
  type EditHistory,
  MAX_FRAME_BYTES,
  placeFile,
  readFrameFile,
  renameInOrder,
} from '../frames'
import { FILE_TICK_MS } from '../work-files'
import { newestTime, randomTag } from './deck-paths'
import { slideFiles } from './deck-place'
import { deckNames, newSlideName } from './slide-names'
import { DECK_COPY } from './texts'

export const CONFLICT: SlideOpResult = { name: null, moved: [], conflict: true }

/** The deck's slide names in order; null unless `listed` has exactly these slides in their current versions. */
export const deckAsListed = (dir: string, listed: readonly ListedSlide[]): string[] | null => {
  const current = slideFiles(dir)
  const versions = current.map((name) => {
    const file = readFrameFile(dir, name)
    // No page lists an unreadable slide, so every retry after a conflict would end in a conflict again.
    if (!file) throw new Error(EDIT_COPY.editNoFile)
    return file.mtime
  })
  const bases = new Map(listed.map(({ name, base }) => [name, base]))
  const same = current.every((name, index) => bases.get(name) === versions[index])
  return same && listed.length === current.length ? current : null
}

/**
 * Gives the renamed slides new file times, all different. A slide's version is its name and time; renaming keeps the
 * time, and many slides have the same one, so an old version could match another slide. Done before the renaming, which
 * may be interrupted.
 */
const setNewTimes = (dir: string, all: readonly string[], renamed: readonly string[]): void => {
  const first = Math.max(newestTime(dir, all) + 1, Date.now() - FILE_TICK_MS - renamed.length)
  try {
    for (const [index, name] of renamed.entries()) {
      const seconds = (first + index + 0.5) / 1000 // 0.5, so that rounding does not change the millisecond
      lutimesSync(path.join(dir, name), seconds, seconds)
    }
  } catch (cause) {
    throw new Error(EDIT_COPY.reorderFailed, { cause })
  }
}

/** Renames the slides to "01.html" and so on, in this order, together with their undo steps. */
const renumber = (dir: string, history: EditHistory, order: readonly string[]): SlideMove[] => {
  const next = deckNames(order.length)
  const renamed = order.filter((name, index) => name !== next[index])
  setNewTimes(dir, order, renamed)
  const moved = renameInOrder(dir, order, order, next)
  history.move(moved.map(({ from, to }) => [path.join(dir, from), path.join(dir, to)]))
  return moved
}

export const reorderSlides = (dir: string, history: EditHistory, order: ListedSlide[]): ReorderResult => {
  if (!deckAsListed(dir, order)) return { moved: [], conflict: true }
  const names = order.map(({ name }) => name)
  return { moved: renumber(dir, history, names) }
}

const writeNewFile = (dir: string, name: string, text: string): void => {
  const fresh = path.join(dir, `.${name}.${randomTag()}.tmp`)
  try {
    writeFileSync(fresh, text, { flag: 'wx', flush: true })
    placeFile(fresh, path.join(dir, name))
  } catch (cause) {
    throw new Error(errCode(cause) === 'EEXIST' ? EDIT_COPY.reorderTaken : EDIT_COPY.reorderFailed, { cause })
  } finally {
    rmSync(fresh, { force: true })
  }
}

/** Deletes the file unless someone has changed it. Renames it first, so that no write can come in between. */
const discardNewFile = (dir: string, name: string, text: string): void => {
  const file = path.join(dir, name)
  const aside = path.join(dir, `.${name}.${randomTag()}.discard`)
  try {
    renameSync(file, aside)
    if (readFileSync(aside, 'utf8') === text) rmSync(aside)
    else placeFile(aside, file)
  } catch {
    // Ignore this failure. The caller reports why the renumbering failed, which matters more.
  }
}

/** Adds a slide behind `after` (null: at the start), and renumbers the deck. */
export const insertSlide = (
  dir: string,
  history: EditHistory,
  current: readonly string[],
  after: string | null,
  text: string,
): SlideOpResult => {
  if (current.length >= MAX_SLIDES) throw new Error(DECK_COPY.full)
  if (after !== null && !current.includes(after)) return CONFLICT
  if (Buffer.byteLength(text) > MAX_FRAME_BYTES) throw new Error(EDIT_COPY.editTooBig)
  const name = newSlideName(current)
  const order = [...current]
  order.splice(after === null ? 0 : current.indexOf(after) + 1, 0, name)

  writeNewFile(dir, name, text)
  try {
    const moved = renumber(dir, history, order)
    return {
      name: moved.find(({ from }) => from === name)?.to ?? name,
      moved: moved.filter(({ from }) => from !== name),
    }
  } catch (error) {
    discardNewFile(dir, name, text)
    throw error
  }
}
