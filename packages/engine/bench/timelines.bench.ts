/*
 * Compares the export of a timeline with the bare ffmpeg command behind it, and with a plain
 * encoding of equal length. The top-level code makes a clip with sound and a timeline that cuts it
 * three times, then exports once. That export passes through `watched`, which keeps the arguments
 * and a copy of the filter graph for `runBareCommand`, so an export has to come before any bare
 * run.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { systemClock } from '../src/core'
import { ffmpegAt } from '../src/image/ffmpeg/ffmpeg-at'
import type { FfmpegRunner } from '../src/image/flow/media-runners'
import { directPixels } from '../src/image/pixels/direct-pixels'
import { TimelineService } from '../src/timeline/timeline-service'
import { runFfmpeg } from '../testing/clips'

const cwd = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(cwd, { recursive: true, force: true }))

const source = 'testsrc2=size=1280x720:rate=30:duration=5'
const sound = 'sine=300:duration=5'
const clip = path.join(cwd, 'clip.mp4')
runFfmpeg('-f', 'lavfi', '-i', source, '-f', 'lavfi', '-i', sound, '-pix_fmt', 'yuv420p', clip)

const timelines = path.join(cwd, '.pelmoria/timelines')
mkdirSync(timelines, { recursive: true })
/**
 * The cuts follow each other without a gap: 0 to 2 shows the clip from 0 to 2, 2 to 4 shows 1 to
 * 3, and 4 to 6 shows 2 to 4. The film thus lasts six seconds, as `-t 6` does below.
 */
const cuts = [0, 2, 4].map((at, i) => ({ id: `c${i}`, media: 'clip', at, in: i, out: i + 2 }))
const film = {
  ...{ version: 2, fps: 30, width: 1280, height: 720, media: { clip: { file: 'clip.mp4' } } },
  tracks: [{ id: 'V', kind: 'video', clips: cuts }],
}
writeFileSync(path.join(timelines, 'film.json'), JSON.stringify(film))

const ffmpeg = ffmpegAt('ffmpeg')
const graph = path.join(cwd, 'graph.txt')
/** The ffmpeg arguments of the last export. */
let command: string[] = []
const watched: FfmpegRunner = {
  ...ffmpeg,
  run(args, options) {
    const file = args[args.indexOf('-filter_complex_script') + 1]
    // Without the option, `indexOf` gives -1 and `file` is the first argument, so the option
    // itself has to be checked as well. Such calls pass through unrecorded.
    if (args.includes('-filter_complex_script') && file) {
      // Copied before ffmpeg runs, so the replay does not depend on the export keeping its own
      // file.
      writeFileSync(graph, readFileSync(file))
      // The last argument is the output file. The replay gets another one and so leaves the
      // exported video alone.
      command = [...args.map((arg) => (arg === file ? graph : arg)).slice(0, -1), path.join(cwd, 'bare.mp4')]
    }
    return ffmpeg.run(args, options)
  },
}

const service = new TimelineService({
  ...{ emit: () => {}, clock: systemClock, log: () => {}, ffmpeg: () => watched },
  nodeFiles: async () => () => undefined,
  pixels: async () => directPixels(),
})
export const close = () => service.stop()

const runExport = async (): Promise<void> => {
  const { id } = await service.export('a', cwd, 'film')
  const view = await service.exports.waitFor(id, 300_000)
  if (view?.state !== 'done') throw new Error(view?.error)
}
await runExport()

const runBareCommand = async (): Promise<void> => {
  const { code, stderr } = await ffmpeg.run(command, { signal: new AbortController().signal })
  if (code !== 0) throw new Error(stderr)
}

/** Encodes without a filter graph. The clip is shorter than the exported video, so it is repeated. */
const reencodeClip = async (): Promise<void> => {
  const quality = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18', '-c:a', 'aac', '-b:a', '192k']
  // One repetition makes ten seconds of input, of which `-t` keeps six. `-y` lets later rounds
  // overwrite the file.
  runFfmpeg('-stream_loop', '1', '-i', clip, '-t', '6', ...quality, '-y', path.join(cwd, 'plain.mp4'))
}

export default {
  'an export of a timeline, against its ffmpeg command': {
    aim: 1.05,
    limitMs: 900_000,
    run: runExport,
    against: runBareCommand,
  },
  'an export of a timeline, against a plain re-encoding of the same length': {
    aim: 2,
    limitMs: 900_000,
    run: runExport,
    against: reencodeClip,
  },
}
