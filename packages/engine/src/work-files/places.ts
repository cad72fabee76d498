import path from 'node:path'
import {
  CANVAS_PLACES_FILE,
  type CanvasPlaces,
  PLACES_MAX_BYTES,
  parseJson,
  placesOf,
  type Saved,
  type WorkFile,
} from '@pelmoria/contract'
import { ownDir, readText } from './read-text'
import { saveText } from './save-text'
import { PLACES_COPY } from './texts'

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

export const savePlaces = (cwd: string, sections: unknown, base?: number): Saved<CanvasPlaces> => {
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
  return { ...asPlaces(file), ...outcome }
}
