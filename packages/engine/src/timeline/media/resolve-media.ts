import path from 'node:path'
import { type Fields, fields, isRecord, type TimelineSources } from '@pelmoria/contract'
import { errorText } from '../../core'
import {
  type FfmpegRunner,
  type FindNodeFile,
  isTurned,
  kindOf,
  type MediaProbe,
  readProbe,
} from '../../image'
import { MEDIA_COPY } from '../texts'
import { mediaFilePath } from './media-place'
import { type OpenMedia, withMedia } from './open-media'

const HEAD_BYTES = 64 * 1024

/**
 * ffmpeg's input format for a single picture of each type. Without it, ffmpeg would take "%d" in a path for a series of
 * pictures.
 */
const PICTURE_FORMATS: Partial<Record<string, string>> = {
  'image/png': 'png_pipe',
  'image/jpeg': 'jpeg_pipe',
  'image/webp': 'webp_pipe',
}

/** ffmpeg's last message for a file that it cannot open. */
const UNREADABLE = /Invalid data found when processing input\s*$/

export interface UsableMedia extends Omit<MediaProbe, 'audio'> {
  kind: 'video' | 'audio' | 'image'
  path: string
  /** Relative to the conversation's folder. */
  file: string
  /** The file's modification time in ms. */
  updatedAt: number
  audio: boolean
  /** For pictures: the input format for ffmpeg. */
  format?: string
}

export type ResolvedMedia = UsableMedia | { kind: null; why: string }

/** The media of a timeline, by their names in the document. */
export type MediaMap = ReadonlyMap<string, ResolvedMedia>

export interface MediaFinder {
  ffmpeg: FfmpegRunner | undefined
  nodeFiles(cwd: string): Promise<FindNodeFile>
  signal: AbortSignal
}

/** Finds and examines all media of a document. An unusable file does not affect the others. */
export const resolveMedia = async (
  cwd: string,
  document: unknown,
  finder: MediaFinder,
): Promise<MediaMap> => {
  const { media } = fields(document)
  const found = new Map<string, ResolvedMedia>()
  if (!isRecord(media)) return found
  let files: Promise<FindNodeFile> | undefined
  const nodeFiles = () => {
    files ??= finder.nodeFiles(cwd) // Created once for all media.
    return files
  }
  for (const [key, entry] of Object.entries(media)) {
    finder.signal.throwIfAborted()
    found.set(key, await resolveOne(cwd, fields(entry), { ...finder, nodeFiles }))
  }
  return found
}

const resolveOne = async (cwd: string, entry: Fields, finder: MediaFinder): Promise<ResolvedMedia> => {
  try {
    const fullPath = await mediaFilePath(cwd, entry, finder.nodeFiles)
    return await withMedia(fullPath, async (opened) => ({
      path: fullPath,
      file: path.relative(cwd, fullPath).split(path.sep).join('/'),
      updatedAt: opened.mtimeMs,
      ...(await inspect(fullPath, opened, finder)),
    }))
  } catch (error) {
    return { kind: null, why: errorText(error) }
  }
}

const inspect = async (
  place: string,
  { mediaType, handle }: OpenMedia,
  { ffmpeg, signal }: MediaFinder,
): Promise<Omit<UsableMedia, 'path' | 'file' | 'updatedAt'>> => {
  const kind = kindOf(mediaType)
  const format = PICTURE_FORMATS[mediaType]
  const inputFormat = format ? ['-f', format] : []
  // Without an output ffmpeg describes the input and ends with an error.
  const run = await ffmpeg?.run(['-hide_banner', ...inputFormat, '-i', place], { signal })
  // For example an interrupted recording that lacks its index.
  if (run && UNREADABLE.test(run.stderr)) throw new Error(MEDIA_COPY.damaged)
  const { audio, ...found } = readProbe(run?.stderr ?? '')
  const { width, height } = found
  if (kind === 'image') {
    // Refuse a picture whose size ffmpeg cannot read: it would make the whole film fail, with no file named.
    if (run?.stderr.includes('unspecified size')) throw new Error(MEDIA_COPY.badPicture)
    const head =
      mediaType === 'image/jpeg' ? await handle.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0) : null
    const turned = head !== null && isTurned(head.buffer)
    return {
      kind,
      format,
      seconds: null,
      audio: false,
      transparent: found.transparent,
      ...(turned ? { width: height, height: width } : { width, height }),
    }
  }
  if (found.decoder) {
    const test = await ffmpeg?.run(['-hide_banner', '-c:v', found.decoder, '-i', place], { signal })
    // Without that decoder the clip is opaque.
    if (test?.stderr.includes('Unknown decoder'))
      Object.assign(found, { decoder: undefined, transparent: undefined })
  }
  // Phones store sound recordings in video containers.
  const isSound = kind === 'audio' || (audio && width === null)
  return { ...found, kind: isSound ? 'audio' : 'video', audio: audio || isSound }
}

/** The form in which the timeline check and the interface need the media. */
export const sourcesOf = (media: MediaMap): TimelineSources =>
  Object.fromEntries(
    [...media].map(([key, found]) => {
      if (found.kind === null) return [key, { kind: null, seconds: null, why: found.why }]
      const { kind, seconds, audio, file, updatedAt } = found
      return [key, { kind, seconds, audio, file, updatedAt }]
    }),
  )
