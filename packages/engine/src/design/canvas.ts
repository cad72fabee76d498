import { createHash } from 'node:crypto'
import { statSync } from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { DesignFrame, FrameListing, MethodParams } from '@pelmoria/contract'
import { linkOnTheWay } from '../core'
import {
  addAsset,
  batchFrame,
  batchRequestOf,
  EditHistory,
  editFrame,
  editRequestOf,
  type FramePlace,
  frameNamed,
  frameNameOf,
  frameNames,
  frameOf,
  listAssets,
  MAX_LIST_PICTURES_BYTES,
  pictureReader,
  redoFrame,
  undoFrame,
  withThemes,
} from '../frames'
import { designDir, designSystemDir, readTokens, themeReader } from './design-folders'

const MAX_FRAMES = 40
const DAY_MS = 24 * 60 * 60 * 1000

/**
 * The names of the frames that the canvas shows, in their order. Of more than `MAX_FRAMES`, those with the oldest
 * changes are left out. Changes of one day count as equally old.
 */
const shownNames = (dir: string, names: string[]): string[] => {
  if (names.length <= MAX_FRAMES) return names
  const timeOf = (name: string) => statSync(path.join(dir, name), { throwIfNoEntry: false })?.mtimeMs ?? 0
  const times = new Map(names.map((name) => [name, timeOf(name)]))
  const newest = Math.max(...times.values())
  const daysOld = (name: string) => Math.floor((newest - (times.get(name) ?? 0)) / DAY_MS)
  const shown = new Set(names.toSorted((a, b) => daysOld(a) - daysOld(b)).slice(0, MAX_FRAMES))
  return names.filter((name) => shown.has(name))
}

/** Created for each call, so that its frames share freshly read stylesheets and one limit on pictures. */
const canvasPlace = (cwd: string): FramePlace => {
  const dir = designDir(cwd)
  const tokens = readTokens(cwd)
  const themes = themeReader(cwd)
  const pictures = pictureReader(cwd, MAX_LIST_PICTURES_BYTES, dir)
  const inline = (html: string) => withThemes(html, themes)
  return { cwd, dir, frame: (name, file) => frameOf(name, file, tokens, inline, pictures.forFrame()) }
}

/** The design system's cards get the tokens, but no themes and no pictures. */
const designSystemPlace = (cwd: string): FramePlace => {
  const tokens = readTokens(cwd)
  return { cwd, dir: designSystemDir(cwd), frame: (name, file) => frameOf(name, file, tokens) }
}

/** `mark` changes with the frame's content, so that an unchanged frame is not sent again. */
const withMark = (frame: DesignFrame) => ({
  frame,
  mark: createHash('sha1').update(frame.html).digest('base64'),
})

/** While this runs, the caller adds the files that the person edits to `edited`. They are read again at the end. */
const listFrames = async (place: FramePlace, edited?: ReadonlySet<string>): Promise<FrameListing> => {
  const { cwd, dir } = place
  const found: ReturnType<typeof withMark>[] = []
  const names = linkOnTheWay(cwd, dir) ? [] : frameNames(dir)
  for (const name of shownNames(dir, names)) {
    await nextTurn() // parsing forty pages in one go would stall the engine
    const frame = linkOnTheWay(cwd, dir) ? null : frameNamed(place, name)
    if (frame) found.push(withMark(frame))
  }
  for (const [index, { frame }] of found.entries()) {
    const now = edited?.has(path.join(dir, frame.name)) && frameNamed(place, frame.name)
    if (now) found[index] = withMark(now)
  }
  const left = names.length - found.length
  return {
    dir,
    frames: found.map(({ frame }) => frame),
    marks: found.map(({ mark }) => mark),
    ...(left > 0 && { left }),
  }
}

/** The frames and pictures of the conversations' design folders, with their undo history. */
export class Canvas {
  private readonly history = new EditHistory()
  private readonly editedDuringListing = new Set<string>()

  constructor(private readonly cwdOf: (sessionKey: string) => string) {}

  /** Frames that are edited while this runs are read again at the end. */
  list(cwd: string) {
    this.editedDuringListing.clear()
    return listFrames(canvasPlace(cwd), this.editedDuringListing)
  }

  listDesignSystem(cwd: string) {
    return listFrames(designSystemPlace(cwd))
  }

  edit(params: MethodParams<'design.edit'>) {
    const { name, base, at, edit } = editRequestOf(params)
    return editFrame(this.placeOf(params, name), this.history, name, base, at, edit)
  }

  batch(params: MethodParams<'design.batch'>) {
    const { name, base, edits } = batchRequestOf(params)
    return batchFrame(this.placeOf(params, name), this.history, name, base, edits)
  }

  undo(params: MethodParams<'design.undo'>) {
    const name = frameNameOf(params)
    return undoFrame(this.placeOf(params, name), this.history, name)
  }

  redo(params: MethodParams<'design.redo'>) {
    const name = frameNameOf(params)
    return redoFrame(this.placeOf(params, name), this.history, name)
  }

  assets({ sessionKey }: MethodParams<'design.assets'>) {
    const cwd = this.cwdOf(sessionKey)
    return { assets: listAssets(cwd, designDir(cwd)) }
  }

  addAsset({ sessionKey, name, data }: MethodParams<'design.addAsset'>) {
    const cwd = this.cwdOf(sessionKey)
    return addAsset(cwd, name, data, designDir(cwd))
  }

  /** Also records the file as edited, so that a listing under way reads it again. */
  private placeOf({ sessionKey }: { sessionKey: string }, name: string): FramePlace {
    const place = canvasPlace(this.cwdOf(sessionKey))
    this.editedDuringListing.add(path.join(place.dir, name))
    return place
  }
}
