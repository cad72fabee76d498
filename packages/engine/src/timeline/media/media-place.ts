import path from 'node:path'
import { type Fields, fields, isMediaPath, isRecord, TIMELINE_ID, text } from '@pelmoria/contract'
import { cut, linkOnTheWay } from '../../core'
import type { FindNodeFile } from '../../image'
import { MEDIA_COPY } from '../texts'

const KEY_SHOWN = 40

/** The full path of a media file. Throws with the reason when it may not be read. */
export const mediaFilePath = async (
  cwd: string,
  entry: Fields,
  nodeFiles: (cwd: string) => Promise<FindNodeFile>,
): Promise<string> => {
  const [graph, node] = [text(entry.graph), text(entry.node)]
  if (graph && node) {
    const found = (await nodeFiles(cwd))(graph, node)
    if (!found) throw new Error(MEDIA_COPY.noResult(graph, node))
    return found
  }
  if (!isMediaPath(entry.file)) throw new Error(MEDIA_COPY.badPath)
  const fullPath = path.join(cwd, ...entry.file.split('/'))
  if (linkOnTheWay(cwd, fullPath)) throw new Error(MEDIA_COPY.link)
  return fullPath
}

export const unknownMediaError = (key: unknown): Error =>
  new Error(MEDIA_COPY.unknown(typeof key === 'string' ? cut(key, KEY_SHOWN) : ''))

/** The document's entry for a medium. Throws when it is missing or malformed. */
export const mediaEntry = (document: unknown, key: unknown): Fields => {
  const { media } = fields(document)
  const known =
    typeof key === 'string' && TIMELINE_ID.test(key) && isRecord(media) && Object.hasOwn(media, key)
  const entry = known ? fields(media[key]) : {}
  const fieldNames = Object.keys(entry).sort().join()
  if (fieldNames !== 'file' && fieldNames !== 'graph,node') throw unknownMediaError(key)
  return entry
}
