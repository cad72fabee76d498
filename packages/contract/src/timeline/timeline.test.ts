/*
 * Checks the timeline arithmetic: seconds to frames and back, accepted media paths, the ramps of a
 * dissolve, key interpolation and the placing of subtitles. The later tests build a small 30 fps
 * timeline with `film` and `clip`, and pass it through `checkTimeline` or `addSubtitles`. They
 * compare whole frames, so an error of one frame fails them.
 */
import { expect, test } from 'vitest'
import { addSubtitles } from './add-subtitles'
import { checkTimeline } from './check/check-timeline'
import type { Timeline, VideoClip } from './document'
import { alphaAt, keyValue, timelineDrawn } from './drawn'
import { frameOf, secondsOf } from './frames'
import { isMediaPath } from './media-path'

// The first two rows land on half a frame, 0.05 × 30 = 1.5 and 0.02 × 25 = 0.5, and round up. At
// 29.97, ten seconds are 299.7 frames, which round to 300.
test.each([
  [0.05, 30, 2],
  [0.02, 25, 1],
  [10, 29.97, 300],
  [1, 23.976, 24],
])('%f s at %f frames a second is frame %i', (seconds, fps, frame) => {
  expect(frameOf(seconds, fps)).toBe(frame)
})

test('a frame of an uneven rate starts at its exact time', () => {
  // `toBe` can demand the exact number because 300 × 1001 is computed before the single division
  // by 30000.
  expect(secondsOf(300, 29.97)).toBe(10.01)
})

// A hidden folder passes only as the first segment of the results path, so `.a.png` inside it
// still fails. The repeated row has 13 segments, one above the limit.
test.each<[unknown, boolean]>([
  ['.pelmoria/image/results/a.png', true],
  ['클립/a (1).MOV', true],
  ['.pelmoria/image/other/a.png', false],
  ['.pelmoria/image/results/.a.png', false],
  ['clips/.x.mp4', false],
  ['a/b.txt', false],
  ['C:/x.mp4', false],
  ['/x.mp4', false],
  ['a//b.mp4', false],
  ['a /b.mp4', false],
  ['../b.mp4', false],
  [`${'a/'.repeat(12)}b.mp4`, false],
  [null, false],
])('the media path %s: %s', (path, allowed) => {
  expect(isMediaPath(path)).toBe(allowed)
})

/**
 * Each clip lasts two seconds and starts one second into its source, so there is material ahead of
 * its in point.
 */
const clip = (id: string, at: number, more: Partial<VideoClip> = {}): VideoClip => ({
  id,
  media: 'a',
  at,
  in: 1,
  out: 3,
  ...more,
})
const film = (...clips: VideoClip[]): Timeline => ({
  version: 2,
  fps: 30,
  width: 1920,
  height: 1080,
  media: { a: { file: 'a.mp4' } },
  tracks: [{ id: 'V1', kind: 'video', clips }],
})

// The cut is at frame 60. A dissolve of 31 frames cannot be halved evenly: 15 frames lie before
// the cut and 16 after it, from 45 up to 76. The clips are given in reverse order on purpose of
// the lookup by id, not by position.
test('a dissolve lies around its cut, and both clips ramp over all of it', () => {
  const timeline = film(clip('b', 2, { transitionIn: { kind: 'dissolve', seconds: 31 / 30 } }), clip('a', 0))
  const drawn = timelineDrawn(timeline, checkTimeline(timeline))
  expect(drawn.get('b')).toMatchObject({ pre: 15, post: 0, fadeIn: 31, soundIn: 31 })
  expect(drawn.get('a')).toMatchObject({ pre: 0, post: 16, fadeOut: 0, soundOut: 31 })
  const b = drawn.get('b')
  // Frame 60 is 15 frames into the ramp, hence 15 / 31. Frame 119 is the last one of `b`, and 120
  // is already outside it.
  expect(b && [44, 45, 60, 76, 119, 120].map((frame) => alphaAt(b, frame))).toEqual([0, 0, 15 / 31, 1, 1, 0])
})

test('each property moves in a straight line between the keys that set it', () => {
  const keys = [
    { t: 0, x: 0.2 },
    { t: 1, scale: 2 },
    { t: 2, x: 0.8 },
  ]
  // The key at 1 sets no `x` and is passed over, so `x` is halfway between 0.2 and 0.8 there.
  // Before the first key and after the last, the nearest value holds.
  expect([-1, 0, 1, 2, 9].map((t) => keyValue(keys, 'x', t, 30))).toEqual([0.2, 0.2, 0.5, 0.8, 0.8])
  expect(keyValue(keys, 'scale', 0, 30)).toBe(2)
  expect(keyValue(keys, 'opacity', 0, 30)).toBeUndefined()
})

test('subtitles become a track with ids of its own, on whole frames', () => {
  // These clip ids occupy `S1` and `s1`, so the new track must take `S2` and its clips start at
  // `s2`. Ids that differ only in case count as different.
  const timeline = film(clip('S1', 0), clip('s1', 2))
  const look = { y: 0.9, size: 0.05, outline: '#000000' }
  const result = addSubtitles(timeline, [
    { at: 0.01, duration: 1, text: '가' },
    { at: 2, duration: 0.5, text: '나' },
  ])
  // A refused edit makes this expression false, which fails the comparison.
  expect(result.ok && [result.track, result.timeline.tracks[1]]).toEqual([
    'S2',
    {
      id: 'S2',
      kind: 'text',
      subtitles: true,
      clips: [
        { id: 's2', text: '가', at: 0, duration: 1, ...look },
        { id: 's3', text: '나', at: 2, duration: 0.5, ...look },
      ],
    },
  ])
  const upright = addSubtitles({ ...timeline, width: 1080, height: 1920 }, [
    { at: 0, duration: 1, text: '가' },
  ])
  expect(upright.ok && upright.timeline.tracks[1]?.clips[0]).toMatchObject({ ...look, size: 0.028 })

  const full = {
    ...timeline,
    tracks: Array.from({ length: 16 }, (_, i) => ({ id: `T${i}`, kind: 'text' as const, clips: [] })),
  }
  // The limit on tracks applies even when there are no subtitles to add.
  expect(addSubtitles(full, [])).toEqual({ ok: false, why: '트랙은 16개까지예요' })
})
