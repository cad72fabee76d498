import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { DISK_FULL, withTempFolder } from '../../core'
import { FFMPEG_COPY, type FfmpegRunner, isWhole } from '../../image'
import type { ReadyTimeline } from '../prepare'
import { lengthOf, rateOf } from '../render/expressions'
import type { FilmPart } from '../render/film-graph'
import { reasonIn } from '../render/output-reason'
import { renderText } from '../render/render-text'
import { runWithGraph } from '../render/run-with-graph'
import { type FilterOptions, timelineFilter } from '../render/timeline-filter'
import { timelineSrt } from '../srt/write-srt'
import { TIMELINE_COPY } from '../texts'
import type { TimelineDeps } from '../timeline-deps'
import type { ExportFiles } from './export-files'
import { EXPORT_QUALITY } from './export-quality'
import { filmParts } from './film-parts'

interface FilmOptions {
  ffmpeg: FfmpegRunner
  deps: Pick<TimelineDeps, 'pixels' | 'freeMemory'>
  signal: AbortSignal
  /** Called with the finished share of the work, from 0 to 1. */
  onProgress(share: number): void
}

/** Drawing one text takes as long as encoding this many frames. */
const FRAMES_PER_TEXT = 2.5
/** The share of the work for mixing the sound, when that is a step of its own. */
const SOUND_SHARE = 0.2

const FAST_START = ['-movflags', '+faststart']

/** Creates the film and its subtitles. `files.finish` gives them their visible names. */
export const makeFilm = (
  { timeline, check, drawn, media }: ReadyTimeline,
  files: ExportFiles,
  { ffmpeg, deps, signal, onProgress }: FilmOptions,
): Promise<void> =>
  withTempFolder('pmx-tl-', async (dir) => {
    const { frames, seconds } = check
    /** How much of all work comes before the film is encoded: the texts, and the sound if it is mixed separately. */
    let shareBefore = 0
    const onDrawn = (done: number, all: number) => {
      const textWork = all * FRAMES_PER_TEXT
      shareBefore = textWork / (textWork + frames)
      onProgress((shareBefore * done) / all)
    }
    const text = await renderText(timeline, drawn, dir, { pixels: await deps.pixels(), signal, onDrawn })
    const subtitles = timelineSrt(timeline, check)
    if (subtitles) await writeFile(files.subtitles, subtitles, { flag: 'wx' })

    const { video, audio, maxHeight } = EXPORT_QUALITY[timeline.export?.quality ?? 'standard']
    const isScaledDown = maxHeight !== undefined && timeline.height > maxHeight
    const pictures = [
      ...['-map', isScaledDown ? '[vq]' : '[vout]', '-r', rateOf(timeline.fps)],
      ...['-c:v', 'libx264', ...video, '-pix_fmt', 'yuv420p'],
    ]
    const sound = ['-map', '[aout]', '-c:a', 'aac', '-b:a', audio]

    const draw = (what: Pick<FilterOptions, 'audio' | 'pictures' | 'part'>) =>
      timelineFilter(timeline, { drawn, media, text, frames, ...what })
    const write = async (
      what: Parameters<typeof draw>[0],
      output: readonly string[],
      file: string,
    ): Promise<void> => {
      const { pictures = true, part } = what
      /** `done` counts the finished seconds of the current part, or of the sound when that is mixed separately. */
      const onSeconds = (done: number) => {
        const share = pictures ? (part?.from ?? 0) / frames + done / seconds : (SOUND_SHARE * done) / seconds
        onProgress(shareBefore + (1 - shareBefore) * share)
      }
      const run = await runWithGraph(
        ffmpeg,
        draw(what),
        {
          dir,
          more: isScaledDown && pictures ? `;[vout]scale=-2:${maxHeight}[vq]` : '',
          output: [...output, '-progress', 'pipe:1', '-nostats', file],
        },
        { signal, freeMemory: deps.freeMemory, onStdout: progressReader(onSeconds) },
      )
      requireSuccess(run, file)
    }
    const requireSuccess = (run: Awaited<ReturnType<FfmpegRunner['run']>>, file: string): void => {
      signal.throwIfAborted()
      if (isWhole(run, file)) return
      if (run.stderr.includes('No space left on device')) throw new Error(DISK_FULL)
      throw new Error(FFMPEG_COPY.failed(TIMELINE_COPY.exported, reasonIn(run.stderr)))
    }

    const partsOf = (whole: FilmPart) =>
      filmParts(whole, (part) => draw({ audio: false, part }), deps.freeMemory)
    const parts = partsOf({ from: 0, to: frames })
    if (parts.length === 1) {
      return write({ audio: true }, [...pictures, ...sound, ...FAST_START], files.film)
    }
    // The sound first: it needs all clips at once, so a command that is too long fails here, before hours of work.
    const soundFile = files.newPiece()
    await write({ audio: true, pictures: false }, sound, soundFile)
    shareBefore += (1 - shareBefore) * SOUND_SHARE
    let list = ''
    for (const planned of parts) {
      // Split again, since other programs may have taken memory meanwhile.
      for (const part of partsOf(planned)) {
        const piece = files.newPiece()
        await write({ audio: false, part }, pictures, piece)
        list += `file '${piece.replaceAll("'", "'\\''")}'\nduration ${lengthOf(part.from, part.to, timeline.fps)}\n`
      }
    }
    const listFile = path.join(dir, 'pieces.txt')
    await writeFile(listFile, list)
    const inputs = ['-f', 'concat', '-safe', '0', '-i', listFile, '-i', soundFile]
    const join = [
      ...['-hide_banner', '-loglevel', 'error', '-y', ...inputs, '-map', '0:v', '-map', '1:a'],
      ...['-c', 'copy', ...FAST_START, files.film],
    ]
    requireSuccess(await ffmpeg.run(join, { signal }), files.film)
  })

/** Parses the output of "-progress", which arrives in chunks. */
const progressReader = (onSeconds: (seconds: number) => void): ((text: string) => void) => {
  let rest = ''
  return (text) => {
    const lines = (rest + text).split('\n')
    rest = lines.pop() ?? ''
    // ffmpeg prints "N/A" before the first picture.
    const times = lines.flatMap((line) => /^out_time_us=(\d+)/.exec(line)?.[1] ?? [])
    if (times.length > 0) onSeconds(Number(times.at(-1)) / 1e6)
  }
}
