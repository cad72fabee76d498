/*
 * Makes small films with real ffmpeg and compares them with what their timelines ask for. Sources
 * from writeNumbered show each frame's number as blocks of light, so reading the blocks of a film
 * frame tells which source frame it shows, and blocksOf gives the pattern to expect. Sound is
 * checked by the spans in which it is heard or by its level in each tenth of a second. Expected
 * frames are worked out from the clips' positions, except for single frames, which are compared
 * with the exported film.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { roundSeconds, secondsOf, type TextClip, TIMELINE_FPS, type VideoClip } from '@pelmoria/contract'
import { expect } from 'vitest'
import { loudness, runFfmpeg, soundSpans, writeSound } from '../../testing/clips'
import {
  BLACK,
  type Blocks,
  blocksIn,
  blocksOf,
  NUMBERED,
  readBlocks,
  WHITE,
  writeNumbered,
  wrongFrames,
} from '../../testing/numbered-clips'
import { testWith } from '../../testing/test-with'
import { openTimelines } from '../../testing/timelines'
import { decodePng, encodePng } from '../image/media/png'
import { solid } from '../image/pixels/composite'
import { rateOf } from './render/expressions'

const test = testWith('ffmpeg')

/**
 * Blends block by block as a dissolve does: share 0 gives `below`, share 1 gives `above`, and 0.25
 * of light 200 over 100 gives 125.
 */
const mix = (below: Blocks, above: Blocks, share: number): Blocks =>
  below.map((light, i) => light * (1 - share) + (above[i] ?? 0) * share)

test('every frame of a film is the one that its timeline names, at all rates', async () => {
  const { cwd, film } = openTimelines()
  const wrong = await Promise.all(
    TIMELINE_FPS.map(async (fps) => {
      const file = `clip-${fps}.mp4`
      // With a keyframe at most every 40 frames, clips such as the one from frame 3 start between
      // keyframes, where an inexact seek would show a wrong frame.
      writeNumbered(path.join(cwd, file), 320, rateOf(fps), '-g', '40')
      // Timelines hold rounded seconds, so at rates such as 23.976 the film must find the exact
      // frame again from a slightly inexact time.
      const seconds = (frame: number) => roundSeconds(secondsOf(frame, fps))
      /** A clip given in frames: its place in the film, its first frame in the source, and its length. */
      const clip = (id: string, at: number, from: number, length: number): VideoClip => ({
        ...{ id, media: 'm', at: seconds(at), in: seconds(from), out: seconds(from + length) },
      })
      /** A text on a band that covers the frame. */
      const cover = (id: string, at: number, length: number): TextClip => ({
        ...{ id, text: '몸몸몸몸', at: seconds(at), duration: seconds(length) },
        ...{ size: 0.9, max_width: 2, box: '#ffffff' },
      })
      // The clips cover the risky places: a start inside the source, its last frame (300 + 20 =
      // 320), its first frame, a gap from 44 to 50, and a dissolve. The texts last 3, 1 and 2
      // frames, so being off by one frame shows.
      const place = await film(`film-${fps}`, {
        ...{ fps, ...NUMBERED, media: { m: { file } } },
        tracks: [
          {
            ...{ id: 'V1', kind: 'video' },
            clips: [
              clip('a', 0, 3, 13),
              clip('b', 13, 300, 20), // up to the last frame
              clip('c', 33, 0, 11),
              clip('d', 50, 60, 20),
              { ...clip('e', 70, 20, 20), transitionIn: { kind: 'dissolve', seconds: seconds(7) } },
            ],
          },
          { id: 'S1', kind: 'text', clips: [cover('s', 92, 3), cover('t', 95, 1), cover('u', 99, 2)] },
        ],
      })
      const numbers = (from: number, length: number) => Array.from({ length }, (_, i) => blocksOf(from + i))
      // The 7-frame dissolve lies around the cut at 70 and covers film frames 67 to 73. There clip
      // d runs past its end (source 77 to 83) while e starts before its own (17 to 23), which
      // leaves 17 plain frames of d and 16 of e. From 90 on there are two black frames, texts at
      // 92 to 95, three black frames, and text again at 99 and 100.
      const expected = [
        ...[...numbers(3, 13), ...numbers(300, 20), ...numbers(0, 11)],
        ...Array.from({ length: 6 }, () => BLACK),
        ...numbers(60, 17),
        ...Array.from({ length: 7 }, (_, i) => mix(blocksOf(77 + i), blocksOf(17 + i), i / 7)),
        ...numbers(24, 16),
        ...[BLACK, BLACK, WHITE, WHITE, WHITE, WHITE, BLACK, BLACK, BLACK, WHITE, WHITE],
      ]
      return [fps, wrongFrames(place, expected)]
    }),
  )
  // Each rate is paired with its wrong frames, so a failure names the rate.
  expect(wrong).toEqual(TIMELINE_FPS.map((fps) => [fps, []]))
}, 120_000)

test('a film whose clips do not fit into memory together is made in parts, which nobody sees or hears', async () => {
  // Reports no free memory, which forces the film to be made in parts.
  const { cwd, film } = openTimelines({ freeMemory: () => 0 })
  const fps = 23.976
  const seconds = (frame: number) => roundSeconds(secondsOf(frame, fps))
  const tone = writeSound(path.join(cwd, 'tone.wav'), 400, 15)
  // -shortest ends the file with the shorter of picture and sound.
  writeNumbered(path.join(cwd, 'clip.mp4'), 320, rateOf(fps), '-i', tone, '-shortest')
  // Clips follow each other without gaps every 9 frames, but their sources jump by 37, so a lost
  // or repeated frame at a join is noticed. The remainder keeps each clip inside the 320 frames:
  // the highest start is 296, which ends at 304.
  const cuts = Array.from({ length: 13 }, (_, i) => ({ id: `c${i}`, at: i * 9, from: (i * 37) % 300 }))
  const place = await film('film', {
    ...{ fps, ...NUMBERED, media: { m: { file: 'clip.mp4' } } },
    tracks: [
      {
        ...{ id: 'V1', kind: 'video' },
        clips: cuts.map(({ id, at, from }) => ({
          ...{ id, media: 'm', at: seconds(at), in: seconds(from), out: seconds(from + 9) },
          ...(id === 'c6' && { volume: 0 }), // where the film is cut in two
        })),
      },
    ],
  })
  const expected = cuts.flatMap(({ from }) => Array.from({ length: 9 }, (_, i) => blocksOf(from + i)))
  expect(wrongFrames(place, expected)).toEqual([])
  const spans = soundSpans(place).flat()
  // The silent clip c6 covers frames 54 to 63 (6 × 9 and 7 × 9), so sound is heard from 0 to 54
  // and from 63 to 117. Any further break at a join would add numbers to the list.
  expect(spans).toEqual([0, 54, 63, 117].map((frame) => expect.closeTo(seconds(frame), 1)))
}, 60_000)

test('single frames are those of the film, wherever they lie', async () => {
  const { cwd, service, write, film } = openTimelines()
  writeNumbered(path.join(cwd, 'clip.mp4'), 320, '30', '-g', '40')
  writeFileSync(path.join(cwd, 'white.png'), encodePng(solid(64, 16, { r: 255, g: 255, b: 255, a: 255 })))
  // Opacity rises from 0 to 1 over the clip, so a frame taken at a wrong time differs in
  // brightness even when the picture is plain white.
  const ramp = (seconds: number) => [
    { t: 0, opacity: 0 },
    { t: seconds, opacity: 1 },
  ]
  const place = await film('film', {
    ...{ ...NUMBERED, media: { m: { file: 'clip.mp4' }, white: { file: 'white.png' } } },
    tracks: [
      {
        ...{ id: 'V1', kind: 'video' },
        clips: [
          { id: 'a', media: 'm', at: 0, in: 0, out: 4, transitionIn: { kind: 'fade', seconds: 0.5 } },
          {
            ...{ id: 'b', media: 'm', at: 4, in: 2, out: 6, transitionIn: { kind: 'dissolve', seconds: 1 } },
            transitionOut: { kind: 'fade', seconds: 1 },
          },
          { id: 'c', media: 'white', at: 8, in: 0, out: 3, keys: ramp(3) },
        ],
      },
      {
        ...{ id: 'T1', kind: 'text' },
        clips: [{ id: 't', text: '몸몸몸몸', at: 11, duration: 3, size: 0.9, box: '#ffffff', keys: ramp(3) }],
      },
    ],
  })
  // One time for each situation: fade-in (0.2), plain clip (2 and 6), both sides of the cut inside
  // the dissolve from 3.5 to 4.5 (3.7 and 4.2), fade-out (7.5), rising image (9) and rising text
  // (13).
  const times = [0.2, 2, 3.7, 4.2, 6, 7.5, 9, 13]
  const { frames } = await service.frames(cwd, 'film', times, NUMBERED.width)
  // The exported film is the reference: a single frame must match the film's frame at time × 30,
  // the nearest whole number.
  const filmed = readBlocks(place)
  const seen = frames.map(({ data }) => blocksIn(decodePng(Buffer.from(data, 'base64'))))
  expect(
    wrongFrames(
      seen,
      times.map((time) => filmed[Math.round(time * 30)] ?? []),
    ),
  ).toEqual([])

  // Frames between the requested ones are not rendered, however long the film is.
  write('long', {
    ...{ width: 1920, height: 1080, media: { white: { file: 'white.png' } } },
    tracks: [{ id: 'V', kind: 'video', clips: [{ id: 'c', media: 'white', at: 0, in: 0, out: 14_000 }] }],
  })
  expect((await service.frames(cwd, 'long', [0, 7000, 13_999])).frames).toHaveLength(3)
})

test('a recording with uneven frames and late sound shows and plays what it does at that time', async () => {
  const { cwd, film } = openTimelines()
  const tone = writeSound(path.join(cwd, 'tone.wav'), 400, 1)
  // Frames 0, 150 to 152 and 190 alone, at their own times; the sound lasts from 5 s to 8 s, longer than the picture.
  const kept = 'eq(n,0)+between(n,150,152)+eq(n,190)'
  // -itsoffset delays the sound by 5 s, and apad lengthens it with silence to 3 s. select drops
  // frames but keeps the times of the others, and vfr stops ffmpeg from filling the gaps with
  // copies.
  writeNumbered(
    ...([path.join(cwd, 'screen.mp4'), 195, '25', '-itsoffset', '5', '-i', tone] as const),
    ...['-filter_complex', `[0]select='${kept}'[v];[1]apad=whole_dur=3[a]`, '-map', '[v]', '-map', '[a]'],
    ...['-fps_mode', 'vfr'],
  )
  const place = await film('screen', {
    ...{ fps: 25, ...NUMBERED, media: { m: { file: 'screen.mp4' }, tone: { file: 'tone.wav' } } },
    tracks: [
      {
        ...{ id: 'V1', kind: 'video' },
        clips: [
          { id: 'a', media: 'm', at: 0, in: 4.2, out: 5.8 },
          { id: 'b', media: 'm', at: 1.6, in: 6.4, out: 8 },
        ],
      },
      { id: 'A1', kind: 'audio', clips: [{ id: 'c', media: 'tone', at: 2.4, in: 0.5, out: 0.9 }] },
    ],
  })
  // A picture stays until the next one comes, so the newest kept frame at or before the time is
  // shown: 149 gives 0, 160 gives 152 and 195 gives 190. The list must run downwards for `find` to
  // meet the newest first.
  const shownAt = (frame: number) => [190, 152, 151, 150].find((one) => one <= frame) ?? 0
  // At 25 fps, 4.2 s is frame 105 and 6.4 s is frame 160; each clip lasts 1.6 s, or 40 frames.
  const numbers = [...Array(40).keys()].map((i) => i + 105).concat([...Array(40).keys()].map((i) => i + 160))
  expect(wrongFrames(place, numbers.map(shownAt).map(blocksOf))).toEqual([])
  const near = (seconds: number) => expect.closeTo(seconds, 1.5) // within 0.02 s, half a frame
  // The recording's sound starts at 5 s, so clip a, which begins at 4.2 s, is silent for 0.8 s and
  // then sounds up to its end at 1.6. Clip b meets only the added silence, and the separate tone
  // fills 2.4 to 2.8.
  expect(soundSpans(place)).toEqual([
    [near(0.8), near(1.6)],
    [near(2.4), near(2.8)],
  ])
})

test('a sound gives way to the next one over the frames of their dissolve', async () => {
  const { cwd, film } = openTimelines()
  writeSound(path.join(cwd, 'tone.wav'), 400, 3)
  // Dissolving into silence leaves only the first clip audible, so the measured level is that
  // clip's own volume curve.
  runFfmpeg('-f', 'lavfi', '-i', 'anullsrc=d=3', path.join(cwd, 'silence.wav'))
  const place = await film('sounds', {
    media: { tone: { file: 'tone.wav' }, silence: { file: 'silence.wav' } },
    tracks: [
      {
        ...{ id: 'A1', kind: 'audio' },
        clips: [
          { id: 'a', media: 'tone', at: 0, in: 0.5, out: 1.5, volume: 2, fadeIn: 0.4 },
          {
            ...{ id: 'b', media: 'silence', at: 1, in: 1, out: 2 },
            transitionIn: { kind: 'dissolve', seconds: 0.8 },
          },
        ],
      },
    ],
  })
  // The tone's own level at 0.5 s, where clip a begins, is the unit. Dividing by it makes the
  // shares independent of how loud the tone is.
  const tone = loudness(path.join(cwd, 'tone.wav'))[5] ?? 0
  const shares = loudness(place).map((level) => level / tone)
  expect(shares).toHaveLength(20)
  // The volume in each tenth of a second: it rises for 0.4 s, and falls from 0.6 s to 1.4 s.
  const expected = [0.25, 0.75, 1.25, 1.75, 2, 2, 1.9, 1.6, 1.4, 1.1, 0.9, 0.6, 0.4, 0.1, 0, 0, 0, 0, 0, 0]
  // Each expected share is the volume in the middle of its tenth: the first is 2 × 0.05 / 0.4 =
  // 0.25, and the seventh is 2 × (1 − 0.05 / 0.8) = 1.875, written as 1.9. The margin of 0.12
  // allows for this rounding and for measuring.
  expect(shares).toEqual(expected.map((share) => expect.toSatisfy((seen) => Math.abs(seen - share) < 0.12)))
})
