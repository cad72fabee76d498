import path from 'node:path'
import {
  type DesignEdit,
  type DesignFrame,
  type EditRecord,
  type FrameEditResult,
  type FrameRedoResult,
  type FrameUndoResult,
  MAX_BATCH_EDITS,
} from '@pelmoria/contract'
import { linkOnTheWay } from '../core'
import { applyEdits, isElementEdit } from './apply-edit'
import { EditError } from './edit-error'
import type { EditHistory } from './edit-history'
import { type FrameFile, MAX_FRAME_BYTES, readFrameFile, writeFrameFile } from './frame-file'
import { type FramePlace, frameNamed } from './frame-place'
import { pictureFile } from './pictures'
import { EDIT_COPY } from './texts'

const fileToChange = ({ cwd, dir }: FramePlace, name: string): FrameFile => {
  const file = linkOnTheWay(cwd, dir) ? null : readFrameFile(dir, name)
  if (!file) throw new Error(EDIT_COPY.editNoFile)
  return file
}

const editedText = (raw: string, edits: DesignEdit[]): string => {
  try {
    // Converted to bytes and back, since half a surrogate pair cannot be stored, and undo compares with the stored
    // text.
    return Buffer.from(applyEdits(raw, edits)).toString()
  } catch (cause) {
    throw new Error(EDIT_COPY[cause instanceof EditError ? cause.key : 'editBadValue'], { cause })
  }
}

/** Applies the edits in one write and one undo step, unless the file has changed since `base`. */
const writeEdits = (
  place: FramePlace,
  history: EditHistory,
  name: string,
  base: number,
  edits: DesignEdit[],
): FrameEditResult => {
  const { cwd, dir } = place
  const file = fileToChange(place, name)
  if (file.mtime !== base) return { frame: place.frame(name, file), conflict: true }
  if (file.lossy) throw new Error(EDIT_COPY.editNoFile)
  if (edits.some(({ edit }) => 'src' in edit && !pictureFile(cwd, edit.src, dir))) {
    throw new Error(EDIT_COPY.editNoAsset)
  }

  const text = editedText(file.raw, edits)
  if (text === file.raw) return { frame: place.frame(name, file) }
  if (Buffer.byteLength(text) > MAX_FRAME_BYTES) throw new Error(EDIT_COPY.editTooBig)
  // The agent is another process, and may have written while the page was parsed.
  const written = writeFrameFile(dir, name, text, base)
  if (!written) return { frame: frameNamed(place, name), conflict: true }
  history.push(path.join(dir, name), file.raw, text)
  return { frame: place.frame(name, written) }
}

/** Returns the text to write, or null if there is nothing to undo or redo. */
type HistoryStep = (path: string, current: string) => string | null

/** Writes the text of one undo or redo step. `revert` restores the history if the file could not be written. */
export const stepFrame = (
  place: FramePlace,
  name: string,
  step: HistoryStep,
  revert: HistoryStep,
): { frame: DesignFrame | null; done: boolean } => {
  const file = fileToChange(place, name)
  const fullPath = path.join(place.dir, name)
  const text = step(fullPath, file.raw)
  if (text === null) return { frame: place.frame(name, file), done: false }
  let written: FrameFile | null = null
  try {
    written = writeFrameFile(place.dir, name, text, file.mtime)
  } finally {
    if (!written) revert(fullPath, text)
  }
  // Do not read a written file again: the agent may have renamed it by now.
  return { frame: written ? place.frame(name, written) : frameNamed(place, name), done: written !== null }
}

export const editFrame = (
  place: FramePlace,
  history: EditHistory,
  name: string,
  base: number,
  at: number,
  edit: EditRecord,
): FrameEditResult => writeEdits(place, history, name, base, [{ at, edit }])

export const batchFrame: typeof writeEdits = (place, history, name, base, edits) => {
  const fits =
    edits.length > 0 && edits.length <= MAX_BATCH_EDITS && edits.every(({ edit }) => isElementEdit(edit))
  if (!fits) throw new Error(EDIT_COPY.editBatchBad)
  return writeEdits(place, history, name, base, edits)
}

export const undoFrame = (place: FramePlace, history: EditHistory, name: string): FrameUndoResult => {
  const { frame, done } = stepFrame(place, name, history.undo.bind(history), history.redo.bind(history))
  return { frame, undone: done }
}

export const redoFrame = (place: FramePlace, history: EditHistory, name: string): FrameRedoResult => {
  const { frame, done } = stepFrame(place, name, history.redo.bind(history), history.undo.bind(history))
  return { frame, redone: done }
}
