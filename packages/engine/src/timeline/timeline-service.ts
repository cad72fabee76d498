import { setMaxListeners } from 'node:events'
import { type ExportView, TIMELINE_FPS, type TimelineIssue, type TimelineMethods } from '@pelmoria/contract'
import { Stopped } from '../core'
import { FFMPEG_COPY, type FfmpegRunner, readPiece } from '../image'
import { ExportJobs } from './exports/export-jobs'
import { mediaEntry, mediaFilePath, unknownMediaError } from './media/media-place'
import { withMedia } from './media/open-media'
import { Peaks } from './media/peaks'
import { sourcesOf } from './media/resolve-media'
import { type PreparedTimeline, prepare, ready } from './prepare'
import { readTimeline } from './read-timeline'
import { checkFrameParams, drawFrames } from './render/draw-frames'
import { type AddedSubtitles, importSubtitles } from './srt/import-subtitles'
import { parseSrt } from './srt/parse-srt'
import { listSrt, readSrtFile } from './srt/srt-files'
import { MEDIA_COPY } from './texts'
import type { TimelineDeps } from './timeline-deps'

type Answer<Name extends keyof TimelineMethods> = Promise<ReturnType<TimelineMethods[Name]>>

/**
 * The timelines of all conversations. Names, times and other params may come from any page or agent, so they are
 * checked.
 */
export class TimelineService {
  readonly exports: ExportJobs
  private readonly peakFiles: Peaks
  private readonly stopping = new AbortController()
  /** Running work other than exports. `stop` waits for it. */
  private readonly working = new Set<Promise<unknown>>()

  constructor(private readonly deps: TimelineDeps) {
    setMaxListeners(0, this.stopping.signal)
    this.exports = new ExportJobs(deps)
    this.peakFiles = new Peaks(deps.ffmpeg)
  }

  check(cwd: string, name: unknown): Answer<'timeline.check'> {
    return this.runUnlessStopped(async () => {
      const prepared = await this.prepare(cwd, name)
      const { timeline: _, ...check } = prepared.check
      return { name: prepared.name, ...check, sources: sourcesOf(prepared.media) }
    })
  }

  frames(cwd: string, name: unknown, at: unknown, width?: unknown): Answer<'timeline.frames'> {
    return this.runUnlessStopped(async (signal) => {
      const wanted = checkFrameParams(at, width)
      const ffmpeg = this.installedFfmpeg()
      const timeline = await ready(await this.prepare(cwd, name), ffmpeg, signal)
      return drawFrames(timeline, wanted, ffmpeg, this.deps, signal)
    })
  }

  /**
   * Starts an export and returns the warnings about the timeline. Throws if there is nothing to export or ffmpeg is
   * missing.
   */
  export(
    sessionKey: string,
    cwd: string,
    name: unknown,
  ): Promise<ExportView & { warnings: TimelineIssue[] }> {
    return this.runUnlessStopped(async (signal) => {
      const ffmpeg = this.installedFfmpeg()
      const timeline = await ready(await this.prepare(cwd, name), ffmpeg, signal)
      signal.throwIfAborted()
      const view = this.exports.start({ sessionKey, cwd, ready: timeline, ffmpeg })
      return { ...view, warnings: timeline.check.warnings }
    })
  }

  peaks(cwd: string, name: unknown, media: unknown): Answer<'timeline.peaks'> {
    return this.runUnlessStopped(async (signal) =>
      this.peakFiles.waveformOf(await this.mediaFile(cwd, name, media), signal),
    )
  }

  readChunk(cwd: string, name: unknown, media: unknown, offset: unknown = 0): Answer<'timeline.readChunk'> {
    return this.runUnlessStopped(async () => {
      const start = Number(offset)
      if (!Number.isSafeInteger(start) || start < 0) throw unknownMediaError(media)
      return withMedia(await this.mediaFile(cwd, name, media), async ({ handle, mediaType }) => ({
        ...(await readPiece(handle, start)),
        mediaType,
      }))
    })
  }

  /** Lists the subtitle files of the folder, or reads the one named by `file`. */
  srt(cwd: string, file?: unknown, fps?: unknown): Answer<'timeline.srt'> {
    return this.runUnlessStopped(async () => {
      const rate = TIMELINE_FPS.find((known) => known === fps)
      if (fps !== undefined && !rate) throw new Error(MEDIA_COPY.fps)
      if (file === undefined) return { files: await listSrt(cwd) }
      return parseSrt(await readSrtFile(cwd, file), rate)
    })
  }

  /** Adds a subtitle file to a timeline as a new track. */
  addSubtitles(cwd: string, name: unknown, file: unknown): Promise<AddedSubtitles> {
    return this.runUnlessStopped(() => importSubtitles(cwd, name, file))
  }

  /** Prevents new work. Resolves when all running work has ended and cleaned up. */
  async stop(): Promise<void> {
    this.stopping.abort(new Stopped())
    await Promise.allSettled(this.working)
    await this.exports.stop()
  }

  private runUnlessStopped<Result>(begin: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const { signal } = this.stopping
    if (signal.aborted) return Promise.reject(signal.reason)
    const result = begin(signal)
    const ended: Promise<unknown> = result
      .catch(() => {}) // The caller gets this error.
      .finally(() => this.working.delete(ended))
    this.working.add(ended)
    return result
  }

  private prepare(cwd: string, name: unknown): Promise<PreparedTimeline> {
    const { ffmpeg, nodeFiles, pixels } = this.deps
    return prepare(cwd, name, { ffmpeg: ffmpeg(), nodeFiles, signal: this.stopping.signal }, pixels)
  }

  private installedFfmpeg(): FfmpegRunner {
    const ffmpeg = this.deps.ffmpeg()
    if (!ffmpeg) throw new Error(FFMPEG_COPY.missing)
    return ffmpeg
  }

  private mediaFile(cwd: string, name: unknown, media: unknown): Promise<string> {
    return mediaFilePath(cwd, mediaEntry(readTimeline(cwd, name).document, media), this.deps.nodeFiles)
  }
}
