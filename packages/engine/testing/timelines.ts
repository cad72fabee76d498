// The timeline service with its own folder and the real ffmpeg.
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent, ExportView, Timeline } from '@pelmoria/contract'
import { onTestFinished } from 'vitest'
import { systemClock } from '../src/core'
import { ffmpegAt } from '../src/image/ffmpeg/ffmpeg-at'
import { directPixels } from '../src/image/pixels/direct-pixels'
import type { TimelineDeps } from '../src/timeline/timeline-deps'
import { TimelineService } from '../src/timeline/timeline-service'
import { tempFolder } from './temp-db'

/**
 * `given` is spread last, so a test that passes its own `emit` leaves `exports` empty.
 */
export const openTimelines = (given: Partial<TimelineDeps> = {}) => {
  const cwd = path.join(tempFolder(), '영화 %d') // ffmpeg could read "%d" as a placeholder for a number
  const exports: ExportView[] = []
  const service = new TimelineService({
    emit: (event: EngineEvent) => {
      if (event.type === 'timeline.export') exports.push(event.export)
    },
    clock: systemClock,
    log: () => {},
    ffmpeg: () => ffmpegAt('ffmpeg'),
    // This lookup finds no file for any node.
    nodeFiles: async () => () => undefined,
    pixels: async () => directPixels(),
    ...given,
  })
  onTestFinished(() => service.stop())
  const folder = path.join(cwd, '.pelmoria', 'timelines')
  // Also creates `cwd` itself, which must exist before `write` stores a file.
  mkdirSync(folder, { recursive: true })

  // A string is written as it is, so a test can store invalid JSON. An object is completed to a
  // valid empty timeline of 64 by 16 at 30 fps, and its own fields win.
  const write = (name: string, timeline: Partial<Timeline> | string): void =>
    writeFileSync(
      path.join(folder, `${name}.json`),
      typeof timeline === 'string'
        ? timeline
        : JSON.stringify({ version: 2, fps: 30, width: 64, height: 16, media: {}, tracks: [], ...timeline }),
    )
  // `export` returns an id, and the result is awaited separately for up to two minutes. A failed
  // export is returned too, with its `error`, so tests can check it.
  const exported = async (name: string): Promise<ExportView> => {
    const { id } = await service.export('a', cwd, name)
    const view = await service.exports.waitFor(id, 120_000)
    if (!view) throw new Error('the export is unknown')
    return view
  }
  /** Exports a timeline; returns the video's absolute path. */
  const film = async (name: string, timeline: Partial<Timeline>): Promise<string> => {
    write(name, timeline)
    const { file, error } = await exported(name)
    // Unlike `exported`, this turns a failed export into an exception, so callers can rely on the
    // path.
    if (!file) throw new Error(error)
    return path.join(cwd, file)
  }
  return { service, cwd, exports, write, exported, film }
}
