import { mkdirSync, readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { TIMELINE_EXPORT_DIR } from '@pelmoria/contract'
import { entryStatus, linkOnTheWay, renameWithRetrySync } from '../../core'
import { ownDir } from '../../work-files'
import { TIMELINE_COPY } from '../texts'

const PART = /^\.([\da-f-]{36})(?:\.\d+)?\.part\.(?:mp4|srt)$/
/** An unfinished film without writes for this long was left by a killed application. */
const FORGOTTEN_MS = 60 * 60 * 1000

/** The files of one export. They have hidden names until the export is finished, and then get a number. */
export class ExportFiles {
  readonly film: string
  readonly subtitles: string
  private readonly pieces: string[] = []

  private constructor(
    private readonly folder: string,
    private readonly id: string,
  ) {
    this.film = path.join(folder, `.${id}.part.mp4`)
    this.subtitles = path.join(folder, `.${id}.part.srt`)
  }

  /** `running` are the ids of running exports. Their files stay even if the PC slept for hours. */
  static open(cwd: string, id: string, running: readonly string[]): ExportFiles {
    const folder = path.join(cwd, TIMELINE_EXPORT_DIR)
    if (linkOnTheWay(cwd, folder)) throw new Error(TIMELINE_COPY.link)
    mkdirSync(folder, { recursive: true })
    if (!ownDir(cwd, folder)) throw new Error(TIMELINE_COPY.link)
    removeForgotten(folder, running)
    return new ExportFiles(folder, id)
  }

  /** The path for another piece of the film. It is deleted together with the other hidden files. */
  newPiece(): string {
    const piece = path.join(this.folder, `.${this.id}.${this.pieces.length}.part.mp4`)
    this.pieces.push(piece)
    return piece
  }

  /** Renames the files to the next free number. Synchronous, so that no other export can take it. */
  finish(name: string): { file: string; srt?: string } {
    const hasSubtitles = entryStatus(this.subtitles) !== undefined
    // Most file systems ignore the case of letters.
    const taken = new Set(readdirSync(this.folder).map((entry) => entry.toLowerCase()))
    const isTaken = (file: string) => taken.has(file.toLowerCase())
    let number = 1
    while (isTaken(`${name}-${number}.mp4`) || (hasSubtitles && isTaken(`${name}-${number}.srt`))) number++
    const renamePart = (part: string, extension: string): string => {
      const file = `${name}-${number}.${extension}`
      renameWithRetrySync(part, path.join(this.folder, file))
      return `${TIMELINE_EXPORT_DIR}/${file}`
    }
    const srt = hasSubtitles ? renamePart(this.subtitles, 'srt') : undefined
    return { file: renamePart(this.film, 'mp4'), ...(srt && { srt }) }
  }

  removeParts(): void {
    for (const part of [this.film, this.subtitles, ...this.pieces]) remove(part)
  }
}

const remove = (part: string): void => {
  try {
    rmSync(part, { force: true })
  } catch {
    // Another program still reads the file. A later export deletes it.
  }
}

const removeForgotten = (folder: string, running: readonly string[]): void => {
  for (const entry of readdirSync(folder)) {
    const [, id] = PART.exec(entry) ?? []
    if (!id || running.includes(id)) continue
    const part = path.join(folder, entry)
    const age = Date.now() - (entryStatus(part)?.mtimeMs ?? Date.now())
    if (age > FORGOTTEN_MS) remove(part)
  }
}
