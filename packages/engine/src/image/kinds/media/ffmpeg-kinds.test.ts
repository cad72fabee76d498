/*
 * Runs each ffmpeg node kind on small generated clips and sounds, then measures what came out.
 * runOn sorts the files onto the ports by type and calls the kind's run; madeOf adds that exactly
 * one file came back at no cost and returns its path. The results are read as runs: shownColors
 * gives each colour with its number of frames, heardPitches each pitch with its length in tenths
 * of a second, where 0 means silence. A colour in a generated clip lasts one second, so expected
 * counts follow from times and frame rates. The last table covers only the parameter checks and
 * starts no program.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import {
  heardPitches,
  loudness,
  runFfmpeg,
  shownColors,
  writeClip,
  writeSound,
} from '../../../../testing/clips'
import { testRun } from '../../../../testing/image-run-context'
import { tempFolder } from '../../../../testing/temp-db'
import { testWith } from '../../../../testing/test-with'
import { ffmpegAt } from '../../ffmpeg/ffmpeg-at'
import { probe } from '../../ffmpeg/probe'
import { FFMPEG_COPY } from '../../ffmpeg/texts'
import type { RunContext } from '../../flow/run-context'
import { mediaValue } from '../../media/media-value'
import { FFMPEG_KINDS } from './ffmpeg-kinds'
import { MEDIA_COPY } from './texts'

type Kind = keyof typeof FFMPEG_KINDS

const ffmpeg = ffmpegAt('ffmpeg')
/**
 * Nothing aborts this signal. It serves the probes that the tests make themselves.
 */
const signal = new AbortController().signal

/** Runs a node with these files as input, each on the port of its type. */
const runOn = async (kind: Kind, files: string[], params = {}, given: Partial<RunContext> = {}) => {
  // Files for which mediaValue gives null or undefined drop out here. The others keep the order of
  // the arguments, which decides the order in a joined film or a mix.
  const values = (await Promise.all(files.map(mediaValue))).flatMap((value) => value ?? [])
  // What is in given comes last, so it replaces the ffmpeg, the signal or the inputs set here.
  const { context } = testRun(
    { kind, params },
    {
      ffmpeg,
      inputs: {
        video: values.filter(({ type }) => type === 'video'),
        audio: values.filter(({ type }) => type === 'audio'),
      },
      ...given,
    },
  )
  return FFMPEG_KINDS[kind].run(context)
}

/** The one file that a node made. */
const madeOf = async (...run: Parameters<typeof runOn>): Promise<string> => {
  // A text value carries no path, so its type is ruled out before the path is read.
  const { values, costUsd } = await runOn(...run)
  expect([values.length, costUsd]).toEqual([1, 0])
  return values[0]?.type === 'text' ? '' : String(values[0]?.path)
}

/**
 * Takes its further parameters from writeClip, minus the path, so both signatures stay in step.
 */
const clipIn = (
  folder: string,
  name: string,
  ...rest: Parameters<typeof writeClip> extends [string, ...infer R] ? R : never
) => writeClip(path.join(folder, name), ...rest)

testWith('ffmpeg')('a trim holds the frames and the sound between its two moments', async () => {
  const clip = clipIn(tempFolder(), 'a.mp4', ['red', 'lime', 'blue'], { pitch: 400 })
  // From 0.6 to 2.2 s at 25 frames a second: 0.4 s of red is 10 frames, the whole of lime 25, and
  // 0.2 s of blue 5. The sound lasts 1.6 s, which is 16 tenths.
  const middle = await madeOf('trim', [clip], { start: 0.6, end: 2.2 })
  expect([shownColors(middle), heardPitches(middle)]).toEqual([
    [
      ['red', 10],
      ['lime', 25],
      ['blue', 5],
    ],
    [[400, 16]],
  ])
  // Without an end the cut runs to the end of the clip; without a start, as in the next line, it
  // begins at 0.
  expect(shownColors(await madeOf('trim', [clip], { start: 2 }))).toEqual([['blue', 25]])
  expect(shownColors(await madeOf('trim', [clip], { seconds: 1 }))).toEqual([['red', 25]])
})

testWith('ffmpeg')('a trim keeps the first sound, not the spatial one that phones add', async () => {
  const folder = tempFolder()
  const phone = path.join(folder, 'phone.mov')
  // A sound of 1000 Hz with four channels. Left to choose, ffmpeg prefers the audio track with
  // more channels, so a trim that did not name its track would give 1000 instead of 400.
  const spatial = 'sine=1000,pan=4.0|c0=c0|c1=c0|c2=c0|c3=c0'
  // The first map takes the picture and the 400 Hz sound, the second adds the spatial track after
  // them. Both tracks are marked as default, so that mark does not favour the first one.
  runFfmpeg(
    ...['-i', clipIn(folder, 'a.mp4', ['red'], { pitch: 400 }), '-f', 'lavfi', '-t', '1', '-i', spatial],
    ...['-map', '0', '-map', '1', '-c:v', 'copy', '-disposition:a', 'default', phone],
  )
  expect(heardPitches(await madeOf('trim', [phone], { seconds: 0.8 }))).toEqual([[400, 8]])
})

testWith('ffmpeg')('a trim that begins after the last frame fails, also where sound goes on', async () => {
  const folder = tempFolder()
  // The text that makeMedia's check of the result throws when the file has no picture.
  const wrong = FFMPEG_COPY.failed('결과 확인', MEDIA_COPY.wrongResult)
  const silent = clipIn(folder, 'a.mp4', ['red'])
  await expect(runOn('trim', [silent], { start: 5 })).rejects.toThrow(wrong)
  // The picture ends after 1 s but the sound after 4 s. A cut from 2 s therefore still finds
  // sound, and only the missing picture shows that the result is wrong.
  const sounding = clipIn(folder, 'b.mp4', ['red'], { pitch: 400, soundSeconds: 4 })
  await expect(runOn('trim', [sounding], { start: 2 })).rejects.toThrow(wrong)
})

testWith('ffmpeg')('a trim of a recording shows what stood on the screen, for as long', async () => {
  const folder = tempFolder()
  // Once the repeated frames are dropped, red starts at 0 s, lime at 3 s and blue at 5 s, with no
  // frames in between.
  const clip = clipIn(folder, 'a.mp4', ['red', 'red', 'red', 'lime', 'lime', 'blue'], { pitch: 400 })
  const recording = path.join(folder, 'recording.mp4')
  // Keeps three frames, as a screen recording of a still screen does.
  runFfmpeg('-i', clip, '-vf', 'mpdecimate=max=0', '-vsync', 'vfr', '-bf', '0', '-c:a', 'copy', recording)
  const silent = path.join(folder, 'silent.mp4')
  runFfmpeg('-i', recording, '-an', '-c', 'copy', silent)
  // No frame begins between 1 and 2 s, yet red is on the screen all that time. The result must
  // show it for the full second, here 30 frames.
  expect(shownColors(await madeOf('trim', [silent], { start: 1, end: 2 }))).toEqual([['red', 30]])
  // From 1 to 4 s red stands for 2 s and lime for 1 s: 60 and 30 frames at 30 a second, with 30
  // tenths of sound.
  const cut = await madeOf('trim', [recording], { start: 1, end: 4 })
  expect([shownColors(cut), heardPitches(cut)]).toEqual([
    [
      ['red', 60],
      ['lime', 30],
    ],
    [[400, 30]],
  ])
})

testWith('ffmpeg')('joined clips follow each other in the shown size of the first', async () => {
  const folder = tempFolder()
  const upright = path.join(folder, 'upright.mp4')
  // Only the rotation mark is added; the picture is copied as it lies. The sound ends 0.1 s before
  // the picture, which leaves a gap that the join has to fill.
  runFfmpeg(
    '-i',
    clipIn(folder, 'a.mp4', ['red'], { pitch: 400, soundSeconds: 0.9 }),
    '-c',
    'copy',
    '-metadata:s:v',
    'rotate=90',
    upright,
  )
  // Differs from the first clip in container, size, frame rate and pitch. The 1040 Hz are expected
  // as 1000 below, because heardPitches gives a rounded pitch.
  const other = clipIn(folder, 'b.webm', ['lime', 'blue'], { size: '45x80', rate: 10, pitch: 1040 })
  const joined = await madeOf('concat', [upright, other])
  // Each second has 30 frames, also those from the clip with 10 a second. The silent tenth after
  // 400 keeps the second clip's sound level with its picture; without it the sound would start 0.1
  // s early.
  expect([shownColors(joined), heardPitches(joined)]).toEqual([
    [
      ['red', 30],
      ['lime', 30],
      ['blue', 30],
    ],
    [
      [400, 9],
      [0, 1],
      [1000, 20],
    ],
  ])
  // The first clip lies as 160 × 90 and is shown turned, so the film is 90 × 160. The second clip,
  // 45 × 80, is scaled to twice its size.
  expect(await probe(ffmpeg, joined, signal)).toMatchObject({ width: 90, height: 160 })
})

testWith('ffmpeg')('clips of different phones keep their colours in the joined film', async () => {
  const folder = tempFolder()
  // Makes half a second of one green, encoded with the given colour matrix. The tags only declare
  // a matrix and convert nothing, so they have to agree with the matrix argument.
  const filmed = (name: string, matrix: string, size: string, ...tags: string[]) => {
    const file = path.join(folder, name)
    const colors = `scale=out_color_matrix=${matrix}:out_range=tv,format=yuv420p`
    const green = `color=0x20c040:s=${size}:r=30:d=0.5,format=rgb24`
    runFfmpeg('-f', 'lavfi', '-i', green, '-vf', colors, ...tags, '-preset', 'ultrafast', file)
    return file
  }
  const hlg = ['-colorspace', 'bt2020nc', '-color_primaries', 'bt2020', '-color_trc', 'arib-std-b67']
  const hdr = filmed('hdr.mp4', 'bt2020', '1280x720', ...hlg)
  const large = filmed('new.mp4', 'bt709', '1280x720', '-colorspace', 'bt709')
  const old = filmed('old.mp4', 'bt601', '1280x720', '-colorspace', 'bt470bg')
  // No colour tag is passed for this one, unlike the three above.
  const small = filmed('small.mp4', 'bt601', '640x360')
  for (const clips of [
    [hdr, large, old],
    [large, small],
  ]) {
    const joined = await madeOf('concat', clips)
    // Gives one pixel for each frame, so three bytes. The first crop keeps a 2 × 2 block because
    // yuv420p shares its colour values among four pixels.
    const pixels = runFfmpeg('-i', joined, '-vf', 'crop=2:2,format=rgb24,crop=1:1', '-f', 'rawvideo', '-')
    for (let clip = 1; clip < clips.length; clip++) {
      // Each clip has 15 frames (0.5 s at 30 a second). For clip 1 this reads frame 20, byte 60,
      // which lies well inside the clip and away from the joins.
      const [red = 0, green = 0, blue = 0] = pixels.subarray((clip * 15 + 5) * 3)
      // The green 0x20c040 is 32, 192, 64. Each channel may be off by up to 8, as encoding and
      // conversion both round.
      expect(Math.max(Math.abs(red - 32), Math.abs(green - 192), Math.abs(blue - 64))).toBeLessThan(9)
    }
  }
})

testWith('ffmpeg')('a sound that begins after its picture does so in the joined film too', async () => {
  const folder = tempFolder()
  const clip = clipIn(folder, 'a.mp4', ['red', 'blue'], { pitch: 400 })
  const late = path.join(folder, 'late.mp4')
  // The offset applies to the input after it, so the picture comes from the first copy and the
  // sound, 0.5 s later, from the second.
  const shifted = ['-i', clip, '-itsoffset', '0.5', '-i', clip, '-map', '0:v', '-map', '1:a']
  runFfmpeg(...shifted, '-c', 'copy', '-t', '2', late)
  // Each clip lasts 2 s: 5 tenths of silence, then 15 of sound. The pause must return at the start
  // of the second clip, or its sound would run ahead of the picture.
  expect(heardPitches(await madeOf('concat', [late, late]))).toEqual([
    [0, 5],
    [400, 15],
    [0, 5],
    [400, 15],
  ])
})

testWith('ffmpeg')('one silent clip silences the joined film, which says so', async () => {
  const folder = tempFolder()
  const [silent, sounding] = [
    clipIn(folder, 'a.mp4', ['red']),
    clipIn(folder, 'b.mp4', ['blue'], { pitch: 400 }),
  ]
  // One clip of three has sound, which is too few to keep it, but enough for the note about the
  // loss.
  const { values, note } = await runOn('concat', [silent, sounding, silent])
  expect(note).toBe(MEDIA_COPY.soundLost)
  const [film] = values
  expect(film?.type === 'video' && (await probe(ffmpeg, film.path, signal))).toMatchObject({ audio: false })
  // Where no clip had sound, nothing is lost, so the key is absent altogether.
  expect(await runOn('concat', [silent, silent])).not.toHaveProperty('note')
})

test('a single clip needs no joining, but ffmpeg all the same', async () => {
  // This path holds no program, and the clip below is a single byte. The run succeeds only because
  // it hands the clip back without starting ffmpeg.
  const { context, value } = testRun({ kind: 'concat' }, { ffmpeg: ffmpegAt('/no/ffmpeg') })
  const clip = value({ mediaType: 'video/mp4', data: new Uint8Array(1) })
  context.inputs.video = [clip]
  expect(await FFMPEG_KINDS.concat.run(context)).toEqual({ values: [clip], costUsd: 0 })
  // The check for ffmpeg comes before the shortcut for a single clip, so the same input now fails.
  context.ffmpeg = undefined
  await expect(FFMPEG_KINDS.concat.run(context)).rejects.toThrow(FFMPEG_COPY.missing)
})

testWith('ffmpeg')('the last frame is found, also when the sound runs on long after it', async () => {
  const folder = tempFolder()
  // The picture lasts 2 s. The sound ends with it in the first round and 3 s after it in the
  // second, where a search from the end of the file would find no picture.
  for (const soundSeconds of [2, 5]) {
    const clip = clipIn(folder, `${soundSeconds}.mp4`, ['red', 'blue'], { pitch: 400, soundSeconds })
    expect(shownColors(await madeOf('last_frame', [clip]))).toEqual([['blue', 1]])
  }
})

testWith('ffmpeg')('a sound is laid under a clip, whose picture keeps its length', async () => {
  const folder = tempFolder()
  const clip = clipIn(folder, 'a.mp4', ['red', 'lime', 'blue'], { pitch: 400 })
  const short = writeSound(path.join(folder, 'short.wav'), 1000, 1)
  const long = writeSound(path.join(folder, 'long.wav'), 1000, 9)
  // Checks on every call that the picture still has its 75 frames, whether the sound is shorter or
  // longer than the clip.
  const under = async (sound: string, params = {}) => {
    const made = await madeOf('add_audio', [clip, sound], params)
    expect(shownColors(made).map(([, frames]) => frames)).toEqual([25, 25, 25])
    return made
  }
  // The 9 s of sound are cut to the 3 s of the clip, and the clip's own 400 Hz are gone: the new
  // sound replaces it.
  expect(heardPitches(await under(long))).toEqual([[1000, 30]])
  // The sound of 1 s starts at 0.5 s, so 5 silent tenths come before it and 15 after it.
  const quiet = await under(short, { offset: 0.5, volume: 0.5 })
  expect(heardPitches(quiet)).toEqual([
    [0, 5],
    [1000, 10],
    [0, 15],
  ])
  // Tenth 10 of the result is tenth 5 of the source, because of the offset of 0.5 s. Both lie
  // inside the tone, and volume 0.5 halves the level.
  expect(loudness(quiet)[10]).toBeCloseTo((loudness(short)[5] ?? 0) / 2, 2)
})

testWith('ffmpeg')('footage with oblong pixels fills the joined film in its shown shape', async () => {
  const folder = tempFolder()
  const oblong = path.join(folder, 'oblong.mp4')
  // Pixels three times as wide as high: the stored 32 × 32 are shown as 96 × 32.
  runFfmpeg('-i', clipIn(folder, 'a.mp4', ['red'], { size: '32x32' }), '-vf', 'setsar=3', oblong)
  const joined = await madeOf('concat', [oblong, oblong])
  expect(await probe(ffmpeg, joined, signal)).toMatchObject({ width: 96, height: 32 })
  expect(shownColors(joined)).toEqual([['red', 60]])
})

testWith('ffmpeg')('an odd-sized recording that hides its length is treated as any clip', async () => {
  const folder = tempFolder()
  const clip = clipIn(folder, 'a.mp4', ['red', 'lime', 'blue'], { size: '32x32', rate: 500 })
  const recording = path.join(folder, 'recording.webm')
  // Live mode writes the WebM without a length. The size is odd in both directions, which H.264
  // with yuv420p cannot hold, so results in that format need an even size.
  runFfmpeg(
    ...['-i', clip, '-vf', 'scale=35:21,setsar=1', '-c:v', 'libvpx', '-deadline', 'realtime'],
    ...['-live', '1', recording],
  )
  expect(await probe(ffmpeg, recording, signal)).toMatchObject({ seconds: null, width: 35, height: 21 })

  expect(shownColors(await madeOf('last_frame', [recording]))).toEqual([['blue', 1]])
  // The trim keeps the source's 500 frames a second, so one second of lime is 500 frames.
  expect(shownColors(await madeOf('trim', [recording], { start: 1, end: 2 }))).toEqual([['lime', 500]])
  const sound = writeSound(path.join(folder, 'a.wav'), 1000, 1)
  // ffmpeg cannot copy a VP8 picture into an MP4, so add_audio gets here by its second attempt,
  // which encodes. Only the order of the colours is compared, not the frames.
  expect(shownColors(await madeOf('add_audio', [recording, sound])).map(([color]) => color)).toEqual([
    'red',
    'lime',
    'blue',
  ])
})

testWith('ffmpeg')('the sound of a clip is taken out; a silent one says that it has none', async () => {
  const folder = tempFolder()
  const sounding = clipIn(folder, 'a.mp4', ['red', 'blue'], { pitch: 400 })
  const sound = await madeOf('extract_audio', [sounding])
  // The node writes sound.m4a, yet the stored file ends in .mp4: the ending does not come from the
  // name of the work file.
  expect([path.extname(sound), heardPitches(sound)]).toEqual(['.mp4', [[400, 20]]])
  await expect(runOn('extract_audio', [clipIn(folder, 'b.mp4', ['red'])])).rejects.toThrow(MEDIA_COPY.noSound)
})

testWith('ffmpeg')('sounds are mixed, each at its time and volume', async () => {
  const folder = tempFolder()
  const sounds = [400, 1000, 2000].map((pitch) => writeSound(path.join(folder, `${pitch}.wav`), pitch, 1))
  // Only the first volume is given; the other two sounds stay at 1. The third starts at 2.5 s and
  // is cut at 3 s, which leaves half a second of silence before it and 5 tenths of its tone.
  const mix = await madeOf('mix_audio', sounds, { volumes: [0.5], offsets: [0, 1, 2.5], seconds: 3 })
  expect(heardPitches(mix)).toEqual([
    [400, 10],
    [1000, 10],
    [0, 5],
    [2000, 5],
  ])
  const levels = loudness(mix)
  // Tenth 5 lies in the first sound, at half volume, and tenth 15 in the second, at full volume.
  expect((levels[5] ?? 0) / (levels[15] ?? 0)).toBeCloseTo(0.5, 1)
  expect(heardPitches(await madeOf('mix_audio', sounds.slice(1, 2)))).toEqual([[1000, 10]])
})

testWith('ffmpeg')('a broken clip gives the reason that ffmpeg names', async () => {
  const { context, value } = testRun({ kind: 'trim', params: { seconds: 1 } }, { ffmpeg })
  // Starts like an MP4 file but holds no clip, so the failure comes from ffmpeg itself.
  context.inputs.video = [
    value({ mediaType: 'video/mp4', data: Buffer.from('\0\0\0\x18ftypmp42 and no more') }),
  ]
  await expect(FFMPEG_KINDS.trim.run(context)).rejects.toThrow(
    /^ffmpeg 자르기\(trim\)에 실패했어요 · .+Invalid data/,
  )
})

testWith('ffmpeg')('a cancelled node leaves no program and no result', async () => {
  const clip = clipIn(tempFolder(), 'a.mp4', ['red'], { size: '640x360', rate: 200 })
  const stopping = new AbortController()
  const cwd = tempFolder()
  const children: ChildProcess[] = []
  // Records each program that starts and aborts the run 50 ms later. The large clip with 200
  // frames a second gives the program enough work to be still busy then.
  const watched = ffmpegAt('ffmpeg', (...start) => {
    const child = spawn(...start)
    children.push(child)
    setTimeout(() => stopping.abort(), 50)
    return child
  })
  const running = runOn('trim', [clip], { seconds: 1 }, { ffmpeg: watched, signal: stopping.signal, cwd })
  await expect(running).rejects.toThrow('cancelled')
  // Nothing else may start after the abort. This also guards the next line, where a missing child
  // would give undefined and pass.
  expect(children).toHaveLength(1)
  // A program ended by a signal has no exit code but a signal code. Both are null only while it
  // still runs.
  expect(children[0]?.exitCode ?? children[0]?.signalCode).not.toBeNull()
  expect(existsSync(path.join(cwd, 'results'))).toBe(false)
})

// The third column is the fault text, or null where the parameters are accepted. Several rows sit
// on a limit: 16 offsets of 3600 pass and 17 volumes fail. A start of 0 alone counts as no cut at
// all.
test.each<[Kind, object, string | null]>([
  ['trim', { start: 5 }, null],
  ['trim', { start: 0, seconds: 0.05 }, null],
  ['trim', {}, 'give start, end or seconds'],
  ['trim', { start: 0 }, 'give start, end or seconds'],
  ['trim', { start: '5' }, 'start must be seconds (0–36000)'],
  ['trim', { end: 3, seconds: 3 }, 'give end or seconds, not both'],
  ['trim', { start: 3, end: 3 }, 'end must be seconds after start'],
  ['trim', { seconds: 0 }, 'seconds must be > 0'],
  ['trim', { from: 1 }, 'unknown param "from" (allowed: start, end, seconds)'],
  ['concat', { size: 1 }, 'unknown param "size" (allowed: none)'],
  ['add_audio', { offset: 0, volume: 4 }, null],
  ['add_audio', { offset: -1 }, 'offset must be seconds (0–36000)'],
  ['add_audio', { volume: 5 }, 'volume must be 0–4 (1 = as is)'],
  ['mix_audio', { volumes: [0.5], offsets: Array(16).fill(3600), seconds: 0.1 }, null],
  [
    'mix_audio',
    { volumes: Array(17).fill(1) },
    'volumes must be a list of numbers 0–4 (1 = as it is), one per audio edge in edge order',
  ],
  [
    'mix_audio',
    { offsets: ['1'] },
    'offsets must be a list of seconds 0–3600, one per audio edge in edge order',
  ],
  ['mix_audio', { seconds: 0 }, 'seconds must be 0.1–3600'],
])('%s with %j: %j', (kind, params, fault) => {
  expect(FFMPEG_KINDS[kind].check({ id: 'n', kind, params: { ...params }, where: 'local' }, [])).toBe(fault)
})
