/*
 * Finds the subtitle files below a folder and reads one of them. Both ways use `isSrtPath`, so a
 * listed path also passes the first check of `readSrtFile`.
 */
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { byName, linkOnTheWay } from '../../core'
import { openFile } from '../open-file'
import { MEDIA_COPY } from '../texts'
import { SRT_MAX_BYTES } from './parse-srt'
import { isSrtPath } from './srt-path'
import { SRT_COPY } from './texts'

/** The conversation's folder and three levels below it. */
const SRT_LIST_DEPTH = 4
const SRT_LIST_MAX = 200

/** The subtitle files of a conversation's folder, relative to it, in natural order. */
export const listSrt = async (cwd: string): Promise<string[]> => {
  const found: string[] = []
  const searchFolder = async (folders: readonly string[]): Promise<void> => {
    // Skip unreadable folders.
    const entries = await readdir(path.join(cwd, ...folders), { withFileTypes: true }).catch(() => [])
    for (const entry of entries.sort((a, b) => byName(a.name, b.name))) {
      // Callers further up stop here too, at their next entry, since `found` is shared.
      if (found.length === SRT_LIST_MAX) return
      if (entry.name.startsWith('.') || entry.name === 'node_modules') continue
      const segments = [...folders, entry.name]
      // A folder at depth 3 is still searched, so files have at most four segments. Symbolic links
      // are neither files nor directories here, and are left out.
      if (entry.isDirectory() && segments.length < SRT_LIST_DEPTH) await searchFolder(segments)
      else if (entry.isFile() && isSrtPath(segments.join('/'))) found.push(segments.join('/'))
    }
  }
  await searchFolder([])
  return found
}

export const readSrtFile = async (cwd: string, file: unknown): Promise<Buffer> => {
  // Must come before the path is split and joined, since `file` can be any value and `..` would
  // lead out of `cwd`.
  if (!isSrtPath(file)) throw new Error(MEDIA_COPY.srtPath)
  const place = path.join(cwd, ...file.split('/'))
  if (linkOnTheWay(cwd, place)) throw new Error(MEDIA_COPY.link)
  const refusals = { missing: MEDIA_COPY.srtMissing, tooBig: SRT_COPY.tooBig }
  const { handle } = await openFile(place, SRT_MAX_BYTES, refusals)
  try {
    return await handle.readFile()
  } finally {
    // Also closes the file if reading fails.
    await handle.close()
  }
}
