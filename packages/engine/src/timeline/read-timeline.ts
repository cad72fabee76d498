import { parseJson, WORK_MAX_BYTES } from '@pelmoria/contract'
import { fileName, ownDir, readText, workDir } from '../work-files'
import { TIMELINE_COPY } from './texts'

export interface TimelineFile {
  /** The file name without its extension. */
  name: string
  file: string
  /** What the file holds, unchecked. */
  document: unknown
  updatedAt: number
}

/** Reads the timeline with the given name, which may end with ".json". */
export const readTimeline = (cwd: string, givenName: unknown): TimelineFile => {
  const trimmed = typeof givenName === 'string' ? givenName.trim() : ''
  const file = fileName(/\.json$/i.test(trimmed) ? trimmed : `${trimmed}.json`, 'json')
  const name = file?.slice(0, -'.json'.length)
  if (!file || !name) throw new Error(TIMELINE_COPY.badName)
  const folder = ownDir(cwd, workDir(cwd, 'timeline'))
  const found = folder && readText(folder, file, WORK_MAX_BYTES)
  if (!found) throw new Error(TIMELINE_COPY.missing(name))
  const document = parseJson(found.text)
  if (document === undefined) throw new Error(TIMELINE_COPY.notJson(name))
  return { name, file, document, updatedAt: found.updatedAt }
}
