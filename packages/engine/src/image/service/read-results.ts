import { open, readFile, stat } from 'node:fs/promises'
import type { MediaChunk } from '@pelmoria/contract'
import { resultPath } from '../cache/result-path'
import { readGraph } from '../graph-files/graph-files'
import { inputFile } from '../kinds/base/sources'
import { sniff, sniffMedia } from '../media/media-types'
import { firstBytes } from '../media/media-value'
import { readPiece } from '../media/read-piece'
import type { Pixels } from '../pixels/pixels'
import { RESULT_COPY } from './texts'

const READ_MAX_BYTES = 6 * 1024 * 1024
/** Longest side in pixels; larger pictures are scaled down. */
const READ_SIDE = 2000
const READ_QUALITY = 88
const INPUT = /^input\/([^/]+)\/([\w-]{1,40})$/

/** The picture of an input node. Pages name it "input/GRAPH/NODE". */
const inputOf = (cwd: string, file: string): string | undefined => {
  const [, graph, id] = INPUT.exec(file) ?? []
  const entry = graph === undefined ? undefined : readGraph(cwd, graph)
  // `readGraph` also accepts "NAME.json" and blanks around the name. Only the exact name is valid here.
  const node = entry?.name === graph ? entry?.graph?.nodes.find((one) => one.id === id) : undefined
  if (node?.kind !== 'input') return undefined
  try {
    return inputFile(cwd, node.params.path)
  } catch {
    return undefined // the node names no picture, or one outside its folder
  }
}

/** Reads a whole picture. A large one is scaled down and sent as JPEG. */
export const readResult = async (
  cwd: string,
  file: string,
  pixels: Pixels,
): Promise<{ mediaType: string; data: string }> => {
  const found = resultPath(cwd, file) ?? inputOf(cwd, String(file))
  const mediaType = found && sniff(firstBytes(found))
  if (!mediaType) throw new Error(RESULT_COPY.noFile)
  if ((await stat(found)).size <= READ_MAX_BYTES) {
    return { mediaType, data: await readFile(found, 'base64') }
  }
  const smaller = await pixels.run('preview', { file: found, side: READ_SIDE, quality: READ_QUALITY })
  if (!smaller) throw new Error(RESULT_COPY.noFile)
  return { mediaType: 'image/jpeg', data: Buffer.from(smaller).toString('base64') }
}

/** Reads one chunk of any result. */
export const readResultChunk = async (
  cwd: string,
  file: unknown,
  offset: unknown = 0,
): Promise<MediaChunk> => {
  const found = resultPath(cwd, file)
  const start = Number(offset)
  if (!found || !Number.isSafeInteger(start) || start < 0) throw new Error(RESULT_COPY.noFile)
  const mediaType = sniffMedia(firstBytes(found))
  if (!mediaType) throw new Error(RESULT_COPY.noFile)
  const handle = await open(found)
  try {
    return { ...(await readPiece(handle, start)), mediaType }
  } finally {
    await handle.close()
  }
}
