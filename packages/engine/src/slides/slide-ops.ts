/*
 * Carries out one change to a deck's slides and reports the slide's name and any renames.
 * `deckSlideOp` picks the handler: adding and duplicating prepare a text and leave writing and
 * renumbering to `insertSlide`, deleting and restoring move a file between the deck and its trash
 * folder, and hiding and transitions rewrite the meta tag. Slides that no longer match the
 * versions the caller saw give CONFLICT, while an unusable file or a too big text throws. Undo
 * steps are recorded after the change on disk has succeeded.
 */
import { mkdirSync, renameSync } from 'node:fs'
import path from 'node:path'
import type { ListedSlide, SlideOp, SlideOpResult } from '@pelmoria/contract'
import { entryStatus, errCode, linkOnTheWay } from '../core'
import {
  EDIT_COPY,
  type EditHistory,
  type FrameFile,
  MAX_FRAME_BYTES,
  placeFile,
  readFrameFile,
  withoutComments,
  writeFrameFile,
} from '../frames'
import { randomTag, TRASH_DIR } from './deck-paths'
import type { DeckPlace } from './deck-place'
import { readLayouts } from './layouts'
import { CONFLICT, deckAsListed, insertSlide } from './slide-order'
import { blankSlide, slideFromLayout, withFrameMeta, withMeta } from './slide-text'
import { SLIDE_COPY } from './texts'

type Op<Kind extends SlideOp['op']> = Extract<SlideOp, { op: Kind }>

/** The text of a file that is about to be rewritten. Throws when it is not UTF-8, since its letters would be lost. */
const writableText = ({ raw, lossy }: FrameFile): string => {
  if (lossy) throw new Error(EDIT_COPY.editNoFile)
  return raw
}

const slideToChange = (dir: string, name: string): FrameFile => {
  const file = readFrameFile(dir, name)
  if (!file) throw new Error(EDIT_COPY.editNoFile)
  return file
}

const newSlideText = ({ cwd, dir, meta, theme }: DeckPlace, layoutName: string | undefined): string => {
  if (layoutName === undefined) return blankSlide(meta, theme !== null)
  const layout = readLayouts(cwd, dir).find(({ name }) => name === layoutName)
  if (!layout) throw new Error(SLIDE_COPY.slideNoLayout)
  return slideFromLayout(withoutComments(writableText(layout)), meta)
}

const add = (place: DeckPlace, history: EditHistory, { after, slides, layout }: Op<'add'>) => {
  const current = deckAsListed(place.dir, slides)
  if (!current || (after !== null && !current.includes(after))) return CONFLICT
  return insertSlide(place.dir, history, current, after, newSlideText(place, layout))
}

const duplicate = ({ dir }: DeckPlace, history: EditHistory, { name, slides }: Op<'duplicate'>) => {
  const file = readFrameFile(dir, name)
  const current = deckAsListed(dir, slides)
  if (!file || !current?.includes(name)) return CONFLICT
  // The copy goes right behind its source. Copying 02.html of three slides writes a new 04.html,
  // and the renumbering then swaps it with 03.html, so the result's name is 03.html.
  return insertSlide(dir, history, current, name, withoutComments(writableText(file)))
}

/** Moves the slide's file to the deck's trash folder. The other slides keep their names until the next renumbering. */
const moveToTrash = ({ cwd, dir }: DeckPlace, history: EditHistory, { name, base }: ListedSlide) => {
  if (slideToChange(dir, name).mtime !== base) return CONFLICT
  const trash = path.join(dir, TRASH_DIR)
  if (linkOnTheWay(cwd, trash)) throw new Error(EDIT_COPY.editNoFile)
  mkdirSync(trash, { recursive: true })
  // Renumbering reuses names, so a second deleted 02.html would replace the first one in the trash
  // without the tag. `restore` cuts at the first hyphen, so the tag itself must not contain one.
  const trashed = `${randomTag()}-${name}`
  const move = [path.join(dir, name), path.join(trash, trashed)] as const
  renameSync(...move)
  history.move([move])
  return { name, moved: [], trashed }
}

const restore = ({ cwd, dir }: DeckPlace, history: EditHistory, { trashed }: Op<'restore'>) => {
  const name = trashed.slice(trashed.indexOf('-') + 1) // without the random tag
  const [from, to] = [path.join(dir, TRASH_DIR, trashed), path.join(dir, name)]
  if (linkOnTheWay(cwd, from) || !entryStatus(from)?.isFile()) throw new Error(SLIDE_COPY.slideNoTrash)
  try {
    placeFile(from, to)
  } catch (error) {
    // The slide's old name may have been given to another slide since the deletion. That slide
    // stays, and the conflict names the trashed file.
    if (errCode(error) === 'EEXIST') return { ...CONFLICT, trashed }
    throw error
  }
  history.move([[from, to]])
  return { name, moved: [] }
}

/** Sets or removes one key of the slide's meta tag, as a step that can be undone. */
const setMeta = (
  { dir }: DeckPlace,
  history: EditHistory,
  { name, base }: ListedSlide,
  key: string,
  value: string | null,
): SlideOpResult => {
  const file = slideToChange(dir, name)
  if (file.mtime !== base) return CONFLICT
  // `withMeta` has to come first, because `withFrameMeta` throws on a page without the tag.
  const text = withFrameMeta(withMeta(writableText(file)), key, value)
  // An unchanged text is neither written nor recorded. Setting a key moves it to the end, so
  // "transition=fade,hidden=1" with fade set again still counts as a change.
  if (text === file.raw) return { name, moved: [] }
  if (Buffer.byteLength(text) > MAX_FRAME_BYTES) throw new Error(EDIT_COPY.editTooBig)
  // The base goes along once more, since the file may have changed after it was read above.
  if (!writeFrameFile(dir, name, text, base)) return CONFLICT
  history.push(path.join(dir, name), file.raw, text)
  return { name, moved: [] }
}

/** Changes the slides of a deck. `place` is a deck that exists, and `op` has passed `slideOpOf`. */
export const deckSlideOp = (place: DeckPlace, history: EditHistory, op: SlideOp): SlideOpResult => {
  switch (op.op) {
    case 'add':
      return add(place, history, op)
    case 'duplicate':
      return duplicate(place, history, op)
    case 'delete':
      return moveToTrash(place, history, op)
    case 'restore':
      return restore(place, history, op)
    case 'hide':
      return setMeta(place, history, op, 'hidden', op.hidden ? '1' : null)
    case 'transition':
      return setMeta(place, history, op, 'transition', op.transition)
  }
}
