import { lstat, readFile } from 'node:fs/promises'
import { type Face, facesOf } from './face'
import { leaveOutDamage } from './leave-out-damage'
import { FONT_COPY } from './texts'

export const FONT_MAX_BYTES = 64 * 1024 * 1024
const MAX_CACHED_FILES = 9

export type Faces = readonly [Face, ...Face[]]

/** The faces of the font files that were read last, by path, size and modification time. */
const cache = new Map<string, Faces>()

const parse = async (bytes: Uint8Array): Promise<Face[]> => {
  const { create } = await import('fontkit')
  // One damaged part could make the parser refuse the whole file, or run for minutes.
  leaveOutDamage(bytes)
  const parsed = create(bytes)
  if (!('fonts' in parsed)) return facesOf(parsed)
  return parsed.fonts.flatMap((font) => {
    try {
      return facesOf(font)
    } catch {
      return [] // the other faces may be readable
    }
  })
}

const readFaces = async (file: string): Promise<Faces> => {
  const [first, ...others] = await parse(await readFile(file)).catch((cause) => {
    throw new Error(FONT_COPY.unreadable, { cause })
  })
  if (!first) throw new Error(FONT_COPY.unreadable)
  return [first, ...others]
}

/** The faces of a font file: one, or several for a collection or a variable font. */
export const loadFaces = async (file: string): Promise<Faces> => {
  const found = await lstat(file)
  if (!found.isFile() || found.size > FONT_MAX_BYTES) throw new Error(FONT_COPY.unreadable)
  const key = `${file}:${found.size}:${found.mtimeMs}`
  const known = cache.get(key)
  if (known) return known
  const faces = await readFaces(file)
  const [oldest] = cache.keys()
  if (oldest !== undefined && cache.size >= MAX_CACHED_FILES) cache.delete(oldest)
  cache.set(key, faces)
  return faces
}
