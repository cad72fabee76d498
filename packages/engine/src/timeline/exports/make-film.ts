import { writeFile } from 'node:fs/promises'
import { DISK_FULL, withTempFolder } from '../../core'
import { FFMPEG_COPY, type FfmpegRunner, isWhole } from '../../image'
import type { ReadyTimeline } from '../prepare'
import { rateOf } from '../render/expressions'
import { reasonIn } from '../render/output-reason'
import { renderText } from '../render/render-text'
import { runWithGraph } from '../render/run-with-graph'
import { timelineFilter } from '../render/timeline-filter'
import { timelineSrt } from '../srt/write-srt'
import { TIMELINE_COPY } from '../texts'
import type { TimelineDeps } from '../timeline-deps'
import type { ExportFiles } from './export-files'
import { EXPORT_QUALITY } from './export-quality'

interface FilmOptions {
  ffmpeg: FfmpegRunner
  deps: Pick<TimelineDeps, 'pixels' | 'freeMemory'>
  signal: AbortSignal
  /** Told the share that is done, from 0 to 1. */
  onShare(share: number): void
}

/** Drawing a text takes as long as so many frames of the film. */
const FRAMES_PER_TEXT = 2.5

/** Makes the film and its subtitles, still under their hidden names. */
export const makeFilm = (
  { timeline, check, drawn, media }: ReadyTimeline,
  files: ExportFiles,
  { ffmpeg, deps, signal, onShare }: FilmOptions,
): Promise<void> =>
  withTempFolder('pmx-tl-', async (dir) => {
    /** What the texts have of the whole work. */
    let textShare = 0
    const onDrawn = (done: number, all: number) => {
      const texts = all * FRAMES_PER_TEXT
      textShare = texts / (texts + check.frames)
      onShare((textShare * done) / all)
    }
    const text = await renderText(timeline, drawn, dir, { pixels: await deps.pixels(), signal, onDrawn })
    const render = timelineFilter(timeline, { drawn, media, text, frames: check.frames, audio: true })
    const { video, audio, maxHeight } = EXPORT_QUALITY[timeline.export?.quality ?? 'standard']
    const smaller = maxHeight !== undefined && timeline.height > maxHeight
    const subtitles = timelineSrt(timeline, check)
    if (subtitles) await writeFile(files.subtitles, subtitles, { flag: 'wx' })
    const onSeconds = (done: number) => onShare(textShare + (1 - textShare) * (done / check.seconds))
    const run = await runWithGraph(
      ffmpeg,
      render,
      {
        dir,
        more: smaller ? `;${render.video}scale=-2:${maxHeight}[vq]` : '',
        output: [
          ...['-map', smaller ? '[vq]' : render.video, '-map', render.audio, '-r', rateOf(timeline.fps)],
          ...['-c:v', 'libx264', ...video, '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-b:a', audio],
          ...['-movflags', '+faststart', '-progress', 'pipe:1', '-nostats', files.film],
        ],
      },
      { signal, freeMemory: deps.freeMemory, onStdout: progressReader(onSeconds) },
    )
    signal.throwIfAborted()
    if (isWhole(run, files.film)) return
    if (run.stderr.includes('No space left on device')) throw new Error(DISK_FULL)
    throw new Error(FFMPEG_COPY.failed(TIMELINE_COPY.exported, reasonIn(run.stderr)))
  })

/** Reads the output of "-progress", which comes in pieces. */
const progressReader = (onSeconds: (seconds: number) => void): ((text: string) => void) => {
  let rest = ''
  return (text) => {
    const lines = (rest + text).split('\n')
    rest = lines.pop() ?? ''
    // "N/A" before the first picture.
    const times = lines.flatMap((line) => /^out_time_us=(\d+)/.exec(line)?.[1] ?? [])
    if (times.length > 0) onSeconds(Number(times.at(-1)) / 1e6)
  }
}
