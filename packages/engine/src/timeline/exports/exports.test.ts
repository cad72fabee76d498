/*
 * Exports short films with ffmpeg and checks what is left in the exports folder, what the pictures
 * show, and which states, progress and errors are reported. `openTimelines` supplies the folder,
 * the service and the helpers that write a document and wait for its export. A test that has to
 * watch or replace a command hands in its own `spawn`, which sees the arguments before the process
 * starts. It knows the commands that encode by their `-progress` argument, which the probing
 * commands lack.
 */
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { ExportView, Timeline } from '@pelmoria/contract'
import { expect, onTestFinished, vi } from 'vitest'
import { runFfmpeg, writeClip } from '../../../testing/clips'
import { BLACK, blocksOf, NUMBERED, writeNumbered, wrongFrames } from '../../../testing/numbered-clips'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { openTimelines } from '../../../testing/timelines'
import { DISK_FULL } from '../../core'
import { ffmpegAt } from '../../image/ffmpeg/ffmpeg-at'
import { pngHeader } from '../../image/media/png'
import { type Start, spawnProcess } from '../../process'

const test = testWith('ffmpeg')

/**
 * The sort is by character code: names with a leading dot come first, then capitals, then small
 * letters. The expected lists below rely on it.
 */
const exportsIn = (cwd: string): string[] => readdirSync(path.join(cwd, '.pelmoria/timelines/exports')).sort()

/** Black for an hour, which takes a while. */
const LONG: Partial<Timeline> = {
  tracks: [{ id: 'T', kind: 'text', clips: [{ id: 't', text: '끝', at: 3600, duration: 1, size: 0.5 }] }],
}

test('a film leaves the place of a missing clip empty, and comes with its subtitles and a free number', async () => {
  const { cwd, service, write, exported, exports } = openTimelines()
  writeNumbered(path.join(cwd, 'silent.mp4'), 10, '25')
  write('film', {
    ...{ fps: 25, ...NUMBERED, media: { a: { file: 'silent.mp4' }, gone: { file: 'gone.mp4' } } },
    tracks: [
      {
        ...{ id: 'V1', kind: 'video' },
        clips: [
          { id: 'gone', media: 'gone', at: 0, in: 0, out: 0.2 },
          { id: 'a', media: 'a', at: 0.2, in: 0, out: 0.4 },
        ],
      },
      {
        ...{ id: 'S1', kind: 'text', subtitles: true },
        clips: [{ id: 's', text: '안녕', at: 0, duration: 0.2, size: 0.005 }],
      },
    ],
  })
  // The blanks and the suffix are part of the test: the name must still lead to the document that
  // was written as "film".
  const { warnings, errors } = await service.check(cwd, ' film.json ')
  expect(errors).toEqual([])
  expect(warnings.map(({ clip, message }) => [clip, message])).toEqual([
    ['gone', 'media "gone"를 찾지 못해서 이 자리는 비어요 · 파일이 없어요'],
  ])

  const first = await exported('film')
  expect(first).toMatchObject({ state: 'done', progress: 1, seconds: 0.6 })
  expect([exports[0]?.state, exports.at(-1)?.state]).toEqual(['running', 'done'])
  const numbers = Array.from({ length: 10 }, (_, i) => blocksOf(i))
  const film = path.join(cwd, first.file ?? '')
  // At 25 frames per second the missing clip covers 0.2 s, which is 5 black frames. The 0.4 s of
  // the other clip are the 10 numbered ones, so the film has 15 frames, or 0.6 s.
  expect(wrongFrames(film, [BLACK, BLACK, BLACK, BLACK, BLACK, ...numbers])).toEqual([])
  expect(readFileSync(path.join(cwd, first.srt ?? ''), 'utf8')).toBe(
    '1\n00:00:00,000 --> 00:00:00,200\n안녕\n',
  )
  const folder = path.join(cwd, '.pelmoria/timelines/exports')
  // A subtitle file alone, and in capitals, is enough to take number 2. The next export therefore
  // has to use 3 for both of its files.
  writeFileSync(path.join(folder, 'FILM-2.SRT'), '')
  // One file was left by a killed application, the other is still being written by a running one.
  const [left, fresh] = ['1', '2'].map((digit) => `.${randomUUID().replace(/^./, digit)}.part.mp4`)
  for (const part of [left, fresh]) writeFileSync(path.join(folder, String(part)), '')
  // Modification time 0 makes this part file look long abandoned. The next export removes it, but
  // must not touch the fresh one.
  utimesSync(path.join(folder, String(left)), 0, 0)
  await exported('film')
  expect(exportsIn(cwd)).toEqual([
    fresh,
    'FILM-2.SRT',
    'film-1.mp4',
    'film-1.srt',
    'film-3.mp4',
    'film-3.srt',
  ])
})

test('a file that ffmpeg cannot read is named, and leaves its place in the film empty', async () => {
  const { cwd, service, write, exported } = openTimelines()
  const moving = ['-f', 'lavfi', '-i', 'testsrc=s=64x64:r=5:d=1', '-c:v', 'libwebp_anim', '-f', 'webp', '-']
  writeFileSync(path.join(cwd, 'moving.webp'), runFfmpeg(...moving))
  // Half a film, as from a phone that switched off while it was filming.
  const whole = readFileSync(writeClip(path.join(cwd, 'whole.mp4'), ['red']))
  writeFileSync(path.join(cwd, 'half.mp4'), whole.subarray(0, whole.length / 2))
  const clip = (media: string, at: number) => ({ id: `c-${media}`, media, at, in: 0, out: 0.2 })
  write('film', {
    media: { a: { file: 'moving.webp' }, b: { file: 'half.mp4' } },
    tracks: [{ id: 'V', kind: 'video', clips: [clip('a', 0), clip('b', 0.2)] }],
  })
  expect((await service.check(cwd, 'film')).warnings.map(({ message }) => message)).toEqual([
    'media "a"를 찾지 못해서 이 자리는 비어요 · 움직이는 이미지이거나 손상된 파일이에요',
    'media "b"를 찾지 못해서 이 자리는 비어요 · 손상된 파일이에요',
  ])
  // Neither clip can be used, and the export still has to end as done instead of failed.
  expect((await exported('film')).state).toBe('done')
})

test('drawing many texts counts as progress, before the film begins', async () => {
  let before: ExportView | undefined
  const spawn: Start = (program, args, options) => {
    // Keeps the last view that was reported before the encoder started, when only the texts had
    // been drawn. `exports` is declared further down, but is not read until a command runs.
    if (args.includes('-progress')) before = exports.at(-1)
    return spawnProcess(program, args, options)
  }
  const { write, exported, exports } = openTimelines({ ffmpeg: () => ffmpegAt('ffmpeg', spawn) })
  const clips = Array.from({ length: 50 }, (_, i) => ({
    id: `s${i}`,
    text: `${i}`,
    at: i / 10,
    duration: 0.1,
  }))
  write('film', { tracks: [{ id: 'S1', kind: 'text', subtitles: true, clips }] })
  expect((await exported('film')).state).toBe('done')
  // A text counts as 2.5 frames, so 50 texts count as 125. At 30 frames per second the 5 seconds
  // are 150 frames, and drawing ends at 125 / 275, about 0.45.
  expect(before?.progress).toBeGreaterThan(0.4)
  const steps = exports.map(({ progress }) => progress)
  // Equal to its sorted copy means that the progress never goes back, also not where drawing ends
  // and encoding begins.
  expect(steps).toEqual(steps.toSorted((a, b) => a - b))
})

test('a new export of a timeline takes the place of the running one; a stop ends all and leaves nothing', async () => {
  const children: ChildProcess[] = []
  const spawn: Start = (...given) => {
    const child = spawnProcess(...given)
    children.push(child)
    return child
  }
  const { cwd, service, write } = openTimelines({ ffmpeg: () => ffmpegAt('ffmpeg', spawn) })
  write('film', LONG)
  const scratch = tempFolder()
  // Node's `os.tmpdir()` reads this variable on Unix, so temporary folders of the exports appear
  // in `scratch`, where the end of the test can see whether one remains.
  vi.stubEnv('TMPDIR', scratch)
  onTestFinished(() => void vi.unstubAllEnvs())
  // The part file carries the export's id, and its presence shows that ffmpeg has begun to write.
  // Without this wait the replacement and the stop could come before there is a process to end. It
  // returns a function because `expect.poll` calls it repeatedly.
  const isWritten =
    ({ id }: ExportView) =>
    () =>
      exportsIn(cwd).includes(`.${id}.part.mp4`)
  const first = await service.export('a', cwd, 'film')
  await expect.poll(isWritten(first)).toBe(true)
  // The first argument differs from that of the first export. The same folder and name are enough
  // to replace it.
  const second = await service.export('b', cwd, 'film')
  expect(await service.exports.waitFor(first.id, 60_000)).toMatchObject({
    state: 'cancelled',
    error: '같은 타임라인의 새 내보내기가 시작돼서 멈췄어요',
  })
  await expect.poll(isWritten(second)).toBe(true)
  // Not awaited, so that the stop arrives while this export is still being prepared. Its rejection
  // is expected in the same step as the stop, so it does not go unhandled.
  const late = service.export('a', cwd, 'film')
  await Promise.all([service.stop(), expect(late).rejects.toThrow()])
  expect(service.exports.view(second.id)?.state).toBe('cancelled')
  // A process that was ended by a signal has no exit code, so either value proves that it is gone.
  expect(children.every(({ exitCode, signalCode }) => exitCode !== null || signalCode !== null)).toBe(true)
  expect(exportsIn(cwd)).toEqual([])
  expect(readdirSync(scratch)).toEqual([])
  await expect(service.export('a', cwd, 'film')).rejects.toThrow()
})

test('a failed export says why and leaves no file', async () => {
  /** Replaces the command that writes the film. */
  let change: (args: string[]) => string[] = (args) => args
  const spawn: Start = (program, args, options) => {
    // The program is the first element of the list, so `change` can replace it as well as its
    // arguments.
    const [changed = '', ...rest] = args.includes('-progress')
      ? change([program, ...args])
      : [program, ...args]
    return spawnProcess(changed, rest, options)
  }
  const { cwd, write, exported } = openTimelines({ ffmpeg: () => ffmpegAt('ffmpeg', spawn) })
  write('short', {
    tracks: [{ id: 'T', kind: 'text', clips: [{ id: 't', text: '끝', at: 0, duration: 0.1, size: 0.5 }] }],
  })
  // Every write to `/dev/full` fails for lack of space. The format must be named, since ffmpeg
  // cannot tell it from this path.
  change = (args) => [...args.slice(0, -1), '-f', 'mp4', '/dev/full']
  expect(await exported('short')).toMatchObject({ state: 'failed', error: DISK_FULL })
  // The disk is full only when the last part is written, and ffmpeg ends as if all were well.
  const end = 'echo > "$0"; echo "Error writing trailer of $0: No space left on device" >&2'
  // After `sh -c` and the script, the next argument becomes `$0`, here the output file. The script
  // creates that file and ends with code 0, so only the message on stderr shows the failure.
  change = (args) => ['sh', '-c', end, args.at(-1) ?? '']
  expect(await exported('short')).toMatchObject({ state: 'failed', error: DISK_FULL })
  // The progress output comes last, and does not contain the reason.
  change = () => ['sh', '-c', 'echo "no such filter" >&2; printf "speed=4x\\nprogress=end\\n"; exit 1']
  expect((await exported('short')).error).toBe('ffmpeg 내보내기에 실패했어요 · no such filter')
  expect(exportsIn(cwd)).toEqual([])
})

test('a draft of a high film is made smaller', async () => {
  const { film } = openTimelines()
  const clips = [{ id: 't', text: '끝', at: 0, duration: 0.05 }]
  const draft = await film('draft', {
    ...{ width: 480, height: 1080, export: { quality: 'draft' } },
    tracks: [{ id: 'T', kind: 'text', clips }],
  })
  const picture = runFfmpeg('-i', draft, '-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe', '-')
  // The height is halved from 1080 to 540, and `scale=-2:540` derives the width: 480 × 540 / 1080
  // = 240.
  expect(pngHeader(picture)).toEqual({ width: 240, height: 540 })
})
