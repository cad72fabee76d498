import path from 'node:path'
import { type Fields, fields, isMediaPath, isRecord, TIMELINE_ID, text } from '@pelmoria/contract'
import { cut, linkOnTheWay } from '../../core'
import type { FindNodeFile } from '../../image'
import { MEDIA_COPY } from '../texts'

const KEY_SHOWN = 40

/** The full path of a media file. Throws with the reason when it may not be read. */
export const mediaPlace = async (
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
  const place = path.join(cwd, ...entry.file.split('/'))
  if (linkOnTheWay(cwd, place)) throw new Error(MEDIA_COPY.link)
  return place
}

export const unknownMedia = (key: unknown): Error =>
  new Error(MEDIA_COPY.unknown(typeof key === 'string' ? cut(key, KEY_SHOWN) : ''))

/** The entry of a medium in the document. Throws when there is none with that name. */
export const mediaEntry = (document: unknown, key: unknown): Fields => {
  const { media } = fields(document)
  const known =
    typeof key === 'string' && TIMELINE_ID.test(key) && isRecord(media) && Object.hasOwn(media, key)
  const entry = known ? fields(media[key]) : {}
  const names = Object.keys(entry).sort().join()
  if (names !== 'file' && names !== 'graph,node') throw unknownMedia(key)
  return entry
}
