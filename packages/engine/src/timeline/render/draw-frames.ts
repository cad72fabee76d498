/*
 * Turns requested times into PNG pictures of a timeline, encoded as base64. The raw parameters are
 * validated first, and the resulting times and width go to the drawing step together with a
 * timeline that is ready to draw. There the times become frame numbers, texts are rendered into a
 * temporary folder, and one ffmpeg run writes all the pictures. The results are then matched back
 * to the times as they were asked for.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { finite, frameOf, type TimelineMethods } from '@pelmoria/contract'
import { withTempFolder } from '../../core'
import type { FfmpegRunner } from '../../image'
import type { ReadyTimeline } from '../prepare'
import { TIMELINE_COPY } from '../texts'
import type { TimelineDeps } from '../timeline-deps'
import { even } from './expressions'
import { reasonIn } from './output-reason'
import { renderText } from './render-text'
import { runWithGraph } from './run-with-graph'
import { timelineFilter } from './timeline-filter'

const FRAMES_MAX = 8
const FRAME_WIDTH = 640
const FRAME_WIDTH_MAX = 1280

export interface WantedFrames {
  times: number[]
  width: number
}

export const checkFrameParams = (at: unknown, width: unknown = FRAME_WIDTH): WantedFrames => {
  // An entry that is no finite number becomes -1, so the check for negative times rejects it too.
  const times = Array.isArray(at) ? at.map((time) => finite(time) ?? -1) : []
  if (times.length < 1 || times.length > FRAMES_MAX || times.some((time) => time < 0)) {
    throw new Error(TIMELINE_COPY.times)
  }
  const wide = finite(width) ?? 0
  if (wide < 16 || wide > FRAME_WIDTH_MAX) throw new Error(TIMELINE_COPY.width)
  return { times, width: wide }
}

/** Draws single frames exactly as the export does. */
export const drawFrames = async (
  ready: ReadyTimeline,
  { times, width }: WantedFrames,
  ffmpeg: FfmpegRunner,
  { pixels, freeMemory }: TimelineDeps,
  signal: AbortSignal,
): Promise<ReturnType<TimelineMethods['timeline.frames']>> => {
  const { timeline, check, drawn, media } = ready
  // Times past the end show the last frame: with 100 frames, requests for frames 250, 40 and 250
  // become 99, 40 and 99.
  const requestedFrames = times.map((time) => Math.min(check.frames - 1, frameOf(time, timeline.fps)))
  // Each frame is drawn once, in film order; the example leaves 40 and 99.
  const frames = [...new Set(requestedFrames)].sort((a, b) => a - b)
  const pictures = await withTempFolder('pmx-tl-', async (dir) => {
    const text = await renderText(timeline, drawn, dir, { pixels: await pixels(), signal, frames })
    const render = timelineFilter(timeline, {
      ...{ drawn, media, text, audio: false },
      ...{ frames: check.frames, shown: frames },
    })
    const more = `;${render.video}scale=${even(width)}:-2:in_color_matrix=bt709[shot]`
    const count = String(frames.length)
    // Escape percent signs in the folder's name, or ffmpeg would replace them by numbers.
    const files = path.join(dir.replaceAll('%', '%%'), 'frame-%03d.png')
    // With passthrough, ffmpeg does not fill the gaps between distant timestamps with duplicates.
    const output = ['-map', '[shot]', '-fps_mode', 'passthrough', '-frames:v', count, files]
    const { code, stderr } = await runWithGraph(ffmpeg, render, { dir, more, output }, { signal, freeMemory })
    // ffmpeg numbers the files from 1, so the picture of `frames[i]` has the number i + 1.
    const made = frames.map((_, i) => path.join(dir, `frame-${String(i + 1).padStart(3, '0')}.png`))
    if (code !== 0 || !made.every(existsSync)) throw new Error(TIMELINE_COPY.noFrames(reasonIn(stderr)))
    return Promise.all(made.map((file) => readFile(file, 'base64')))
  })
  // Restores the requested order and repeats: 99, 40, 99 takes pictures 1, 0, 1.
  return {
    frames: times.map((at, i) => ({
      at,
      mediaType: 'image/png',
      data: pictures[frames.indexOf(requestedFrames[i] ?? 0)] ?? '',
    })),
  }
}
