/*
 * Reads and saves the positions of canvas sections, which are kept in one JSON file with a fixed
 * path. Reading is lenient: a missing or unreadable file gives no sections. Saving is strict: it
 * refuses when the existing file holds text that is no JSON object, and then goes through the same
 * version check as other saved files.
 */
import path from 'node:path'
import {
  CANVAS_PLACES_FILE,
  type CanvasPlaces,
  isRecord,
  PLACES_MAX_BYTES,
  parseJson,
  placesOf,
  type Saved,
  type WorkFile,
} from '@pelmoria/contract'
import { ownDir, readText } from './read-text'
import { saveText } from './save-text'
import { PLACES_BROKEN, PLACES_COPY } from './texts'

const { dir: FOLDER, base: NAME } = path.parse(CANVAS_PLACES_FILE)

const asPlaces = ({ text, updatedAt }: WorkFile): CanvasPlaces => ({
  sections: placesOf(parseJson(text)),
  updatedAt,
})

export const readPlaces = (cwd: string): CanvasPlaces => {
  const dir = ownDir(cwd, path.join(cwd, FOLDER))
  const file = dir && readText(dir, NAME, PLACES_MAX_BYTES)
  return file ? asPlaces(file) : { sections: {}, updatedAt: null }
}

/** Whether the file is no JSON object. For example, after a git merge it may contain two versions. */
const isBroken = (cwd: string): boolean => {
  const dir = ownDir(cwd, path.join(cwd, FOLDER))
  const text = dir && readText(dir, NAME, PLACES_MAX_BYTES)?.text.trim()
  return !!text && !isRecord(parseJson(text))
}

export const savePlaces = (cwd: string, sections: unknown, base?: number): Saved<CanvasPlaces> => {
  if (isBroken(cwd)) throw new Error(PLACES_BROKEN)
  const text = `${JSON.stringify({ sections: placesOf({ sections }) }, null, 2)}\n`
  const { file, ...outcome } = saveText(
    cwd,
    path.join(cwd, FOLDER),
    NAME,
    text,
    base,
    PLACES_MAX_BYTES,
    PLACES_COPY,
  )
  // On a conflict `file` is the one on disk, so the caller gets the sections stored there, not
  // those it sent.
  return { ...asPlaces(file), ...outcome }
}
